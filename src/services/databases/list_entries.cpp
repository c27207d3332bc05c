#include "services/databases/list_entries.h"

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/text/number_text.h"
#include "interfaces/database/string_list_table.h"

std::optional<int32_t> duAddListEntry(IStringListTable* list, uint8_t language, const CXString& text,
                                      int32_t searched) {
  int32_t added = 0;
  if (FAILED(list->appendString(language, text, &added))) return std::nullopt;
  const ErrorSilencer thenItStandsForItself;
  int32_t count = 0;
  list->countStrings(&count);
  for (int32_t position = searched; position < count; ++position) {
    int32_t id = 0;
    CXString other;
    if (FAILED(list->getStringAt(position, language, &id, &other, nullptr)) || id == added) break;
    if (other != text) continue;
    list->removeStringByID(added);
    return id;
  }
  return added;
}

CXString duBuiltInLabelName(int32_t id, const CXString& text) {
  constexpr int32_t kFirstName = 45260;
  constexpr int32_t kCount = 8;
  return id >= 1 && id <= kCount && text::readInteger(text.toUtf8()) ? moduleString(kFirstName + id - 1) : CXString();
}
