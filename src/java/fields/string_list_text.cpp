#include "java/fields/string_list_text.h"

#include "base/error/error.h"
#include "base/language/language.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/string_list_table.h"
#include "model/record/field.h"

namespace {

/// First in the language in force: an entry that was renamed there keeps its former text for the others.
bool findStringID(IStringListTable* table, int32_t count, const CXString& text, int32_t* id) {
  std::vector<uint8_t> languages{uiuGetModuleDefaultLanguage()};
  for (int32_t i = 0; i < uiuGetLanguageCount(); ++i) languages.push_back(uiuGetIndLanguage(i));
  for (const uint8_t language : languages) {
    for (int32_t position = 0; position < count; ++position) {
      CXString own;
      if (FAILED(table->getStringAt(position, language, id, &own, nullptr))) return false;
      if (own == text) return true;
    }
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
