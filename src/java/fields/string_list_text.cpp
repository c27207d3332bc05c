#include "java/fields/string_list_text.h"

#include "base/error/error.h"
#include "base/language/language.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/string_list_table.h"
#include "model/record/field.h"

namespace {

bool hasText(IStringListTable* table, int32_t position, const CXString& text, int32_t* id, bool* found) {
  const auto languages = static_cast<uint32_t>(uiuGetLanguageCount());
  for (uint32_t i = 0; i < languages && !*found; ++i) {
    CXString own;
    bool exact = false;
    if (FAILED(table->getStringAt(position, uiuGetIndLanguage(i), id, &own, &exact))) return false;
    *found = own == text;
  }
  return true;
}

bool findStringID(IStringListTable* table, int32_t count, const CXString& text, int32_t* id) {
  for (int32_t position = 0; position < count; ++position) {
    bool found = false;
    if (!hasText(table, position, text, id, &found)) return false;
    if (found) return true;
  }
  return reportError(Error::kBadArgument);
}

}  // namespace

bool findStringIDs(CField& field, std::span<const CXString> texts, std::vector<int32_t>* ids) {
  GUID uid;
  CXString anyList;
  int32_t count = 0;
  CInterfacePtr<IStringListTable> table;
  const CInterfacePtr<ITableLayout> layout = field.peekITableLayout();
  if (!layout || !field.getFieldUID(&uid) || FAILED(layout->getStringListTable(uid, &anyList, table.out())) ||
      FAILED(table->countStrings(&count))) {
    return false;
  }
  ids->resize(texts.size());
  for (size_t i = 0; i < texts.size(); ++i) {
    if (!findStringID(table, count, texts[i], &(*ids)[i])) return false;
  }
  return true;
}
