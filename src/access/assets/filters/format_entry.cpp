/*
 * Answers questions about one row of the format table, from its stored description or from the
 * filter behind it. Setting the format index ties the row to a format of its filter and rereads
 * the file types, while kNoFormat unties it and leaves the description for a later match. Names in
 * a given language are kept together with that language, which is forgotten whenever they may be
 * out of date. A setup that changed something ends with a merge of the owner's whole table.
 */
#include "access/assets/filters/format_entry.h"

#include "access/assets/common/asset_error.h"
#include "base/language/language.h"
#include "platform/com/answer.h"

// The filter is queried from module_, which must therefore be declared before it. The entry holds
// a reference to its owner, whose table holds the entry; this circle lasts until the row leaves
// the table, as it does at the manager's shutdown.
CFormatEntry::CFormatEntry(IFilterMgr* owner, int32_t position, const FormatDescription& format, IPlugInModule* module,
                           int32_t formatIndex)
    : owner_(owner),
      module_(module),
      filter_(module_.as<IFilter>()),
      format_(format),
      position_(position),
      formatIndex_(formatIndex) {}

HRESULT CFormatEntry::GetPosition(int32_t* position) { return answer(position, position_); }
HRESULT CFormatEntry::SetPosition(int32_t position) { return answer(&position_, position); }
HRESULT CFormatEntry::GetModuleClassID(CLSID* module) { return answer(module, format_.module); }
HRESULT CFormatEntry::GetExtensions(CXString* extensions) { return answer(extensions, format_.extensions); }
HRESULT CFormatEntry::GetMacType(CXString* type) { return answer(type, format_.macType); }
HRESULT CFormatEntry::GetFormatIndex(int32_t* format) { return answer(format, formatIndex_); }
HRESULT CFormatEntry::IsActive(bool* active) { return answer(active, isUsable()); }
HRESULT CFormatEntry::GetActiveFlag(bool* active) { return answer(active, format_.active); }
HRESULT CFormatEntry::HasFilter(bool* present) { return answer(present, hasFilter()); }

HRESULT CFormatEntry::GetMacCreator(CXString* creator) {
  return filter_ ? filter_->GetFormatMacCreator(formatIndex_, creator) : E_FAIL;
}

HRESULT CFormatEntry::GetFormatName(uint8_t language, CXString* name) {
  if (language == kLanguageNone || !hasFilter()) return answer(name, format_.name);
  if (localNameLanguage_ != language) {
    // The language is forgotten before the filter is asked, so that a failed call cannot leave a
    // half-written name that passes for a kept one.
    localNameLanguage_.reset();
    const HRESULT result = filter_->GetFormatName(formatIndex_, language, &localName_);
    if (FAILED(result)) return result;
    localNameLanguage_ = language;
  }
  return answer(name, localName_);
}

HRESULT CFormatEntry::SetFormatName(uint8_t language, const CXString& name) {
  if (language == kLanguageNone) return answer(&format_.name, name);
  // The name counts as fetched from now on, so GetFormatName returns it in this language without
  // asking the filter.
  localNameLanguage_ = language;
  return answer(&localName_, name);
}

HRESULT CFormatEntry::GetModuleName(uint8_t language, CXString* name) {
  // The stored name serves until another language than the remembered one is wanted. Without a
  // module it serves for every language.
  if (module_ && (moduleNameLanguage_ != language || format_.moduleName.isEmpty())) {
    moduleNameLanguage_.reset();
    const HRESULT result = module_->GetName(language, &format_.moduleName);
    if (FAILED(result)) return result;
    moduleNameLanguage_ = language;
  }
  return answer(name, format_.moduleName);
}

HRESULT CFormatEntry::SetFormatIndex(int32_t format) {
  formatIndex_ = format;
  // An untied row keeps its extensions and type, because claimEntry recognizes it by them.
  if (!hasFilter()) return S_OK;
  format_.extensions.clear();
  format_.macType.clear();
  filter_->GetFormatExtension(format, &format_.extensions);
  return filter_->GetFormatMacType(format, &format_.macType);
}

HRESULT CFormatEntry::SetActive(bool active) {
  // Only switching on needs a filter. A refusal leaves the flag as it was and shows in the
  // reported error, not in the result.
  if (active && !hasFilter()) {
    reportError(AccessError::kBadArgument);
  } else {
    format_.active = active;
  }
  return S_OK;
}

HRESULT CFormatEntry::HasSetup() {
  if (!module_) return S_FALSE;
  return hasFilter() ? filter_->HasFormatSetup(formatIndex_) : module_->HasSetup();
}

HRESULT CFormatEntry::setUpFormat(bool* changed) {
  int32_t countBefore = 0;
  int32_t countAfter = 0;
  filter_->GetFormatCount(&countBefore);
  const HRESULT result = filter_->FormatSetup(formatIndex_, changed);
  if (FAILED(result) || !*changed) return result;

  // With as many formats as before, the index still means this one, whatever it is now called.
  if (SUCCEEDED(filter_->GetFormatCount(&countAfter)) && countAfter == countBefore) {
    // The setup may have renamed the format, so the kept names are dropped, and setting the same
    // index again rereads the file types. If the count went from 4 to 3, none of this is done, and
    // the merge that Setup starts finds the row's format anew.
    moduleNameLanguage_.reset();
    localNameLanguage_.reset();
    filter_->GetFormatName(formatIndex_, kLanguageNone, &format_.name);
    SetFormatIndex(formatIndex_);
  }
  return result;
}

HRESULT CFormatEntry::Setup(bool* changed) {
  *changed = false;
  if (!module_) return E_NOTIMPL;
  const HRESULT result = hasFilter() ? setUpFormat(changed) : module_->Setup(changed);
  if (SUCCEEDED(result) && *changed) owner_->UpdateFormatTable();
  return result;
}
