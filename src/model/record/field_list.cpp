#include "model/record/field_list.h"

#include "base/language/language.h"
#include "model/catalog/catalog.h"
#include "model/fields/field_def.h"
#include "model/fields/module_fields.h"
#include "model/fields/string_enum_list.h"
#include "model/record/new_object.h"
#include "model/record/records_error.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permission_helper.h"

struct CFieldList::State {
  CRefPtr<CPictaraSession> session;
  CRefPtr<CCatalog> catalog;
  CInterfacePtr<ICatalog> catalogObject;
  Mode mode = Mode::kLinks;
  CModuleFields directory;

  // Only of a list of links. Each operation reads them afresh, so that none undoes what was saved through another
  // object meanwhile.
  bool readLinks() { return definition.initialize(environment, catalogObject, table, field); }
  CAppEnv* environment = nullptr;
  LayoutKind table = LayoutKind::kRecords;
  GUID field;
  CFieldDef definition;
};

CFieldList::CFieldList() : CObjectHeap("FieldList") {}

CFieldList::~CFieldList() = default;

bool CFieldList::initialize(CPictaraSession* session, CCatalog* catalog, Mode mode, LayoutKind table,
                            const GUID* field) {
  if (!session || (mode == Mode::kLinks && (!catalog || !field))) return fail(RecordsError::kDoesNotApply);
  auto state = std::make_unique<State>();
  state->session = session;
  state->catalog = catalog;
  state->catalogObject = catalog ? catalog->peekICatalog() : nullptr;
  state->mode = mode;
  if (catalog && !state->catalogObject) return fail(RecordsError::kNotOpen);

  state->table = table;
  if (!session->getDefaultAppEnvByICatalog(state->catalogObject, &state->environment)) return false;
  if (!state->directory.bind(state->environment, state->catalogObject, table)) return false;
  state->directory.setWanted(true, true, true);
  if (mode == Mode::kLinks) {
    state->field = *field;
    if (!state->readLinks()) return false;
  }
  state_ = std::move(state);
  return true;
}

void CFieldList::reset() {
  const auto guard = lock();
  state_.reset();
}

bool CFieldList::checkConsistency() const {
  // The catalog wrapper hears of the closing, so the list needs no listener of its own.
  const bool open = state_ && (!state_->catalog || state_->catalog->peekICatalog());
  return open || reportError(RecordsError::kNotOpen);
}

bool CFieldList::checkEditable() const {
  if (!checkConsistency()) return false;
  if (state_->mode == Mode::kModuleFields) return fail(RecordsError::kModuleFieldsAreFixed);
  return checkAdminPermission() && state_->readLinks();
}

bool CFieldList::checkAdminPermission() const {
  ICatalog* catalog = state_->catalogObject;
  bool administrator = false;
  const bool allowed =
      SUCCEEDED(catalog->getHasFullAccess(&administrator)) &&
      (administrator || CPermissionHelper::hasPermission(state_->session, catalog, permission::kModifyCatalogSettings));
  return allowed || reportError(RecordsError::kMayNotChangeSettings);
}

bool CFieldList::checkOffered(const CLSID& module, const GUID& field) const {
  CModuleFields& directory = state_->directory;
  if (!directory.fill()) return false;
  for (int32_t position = 0; position < directory.count(); ++position) {
    tModuleField offered;
    if (!directory.getIndField(position, &offered.module, &offered.field)) return false;
    if (offered == tModuleField{module, field}) return true;
  }
  return fail(RecordsError::kUnknownModuleField);
}

bool CFieldList::getPictaraSession(CPictaraSession** session) {
  const auto guard = lock();
  return checkConsistency() && shareRef(state_->session, session);
}

bool CFieldList::countFieldListEntry(int32_t* count) {
  const auto guard = lock();
  if (!checkConsistency()) return false;
  if (state_->mode == Mode::kLinks) return state_->readLinks() && state_->definition.CountLinks(count);
  if (!state_->directory.fill()) return false;
  *count = state_->directory.count();
  return true;
}

bool CFieldList::getFieldListEntry(int32_t position, CFieldListEntry** entry) {
  return newInitialized(entry, this, position);
}

bool CFieldList::addFieldListEntry(const CLSID& module, const GUID& field, int32_t position, CFieldListEntry** entry) {
  const auto guard = lock();
  *entry = nullptr;
  if (!checkEditable() || !checkOffered(module, field)) return false;
  CFieldDef& definition = state_->definition;
  if (definition.LinkExists(module, field)) return fail(RecordsError::kAlreadyLinked);
  if (!definition.AddLink(position, module, field) || !definition.Save()) return false;

  // The link stands before the position that was asked for when that lay beyond the field's own links.
  const auto links = definition.links();
  if (!links) return false;
  const auto added = std::ranges::find_if(
      *links, [&](const FieldLink& link) { return link.module == module && link.moduleField == field; });
  return getFieldListEntry(static_cast<int32_t>(added - links->begin()), entry);
}

bool CFieldList::addFieldListEntry(const CLSID& module, const GUID& field, CFieldListEntry** entry) {
  const auto guard = lock();
  *entry = nullptr;
  int32_t count = 0;
  return checkEditable() && state_->definition.CountLinks(&count) && addFieldListEntry(module, field, count, entry);
}

bool CFieldList::addAllMatchingModuleFields() {
  const auto guard = lock();
  CXString name;
  return checkEditable() && state_->definition.getName(&name) && state_->definition.AddAllMatchingModuleFields(&name) &&
         state_->definition.Save();
}

bool CFieldList::moveFieldListEntry(int32_t from, int32_t to) {
  const auto guard = lock();
  return checkEditable() && state_->definition.MoveIndLink(from, to) && state_->definition.Save();
}

bool CFieldList::removeFieldListEntry(int32_t position) {
  const auto guard = lock();
  return checkEditable() && state_->definition.RemoveIndLink(position) && state_->definition.Save();
}

CFieldListEntry::CFieldListEntry() : CObjectHeap("FieldListEntry") {}

CFieldListEntry::~CFieldListEntry() = default;

bool CFieldListEntry::initialize(CFieldList* list, int32_t position) {
  list_ = list;
  const auto guard = list->lock();
  if (!checkConsistency()) return false;
  CFieldList::State& state = *list->state_;
  if (state.mode != CFieldList::Mode::kLinks) return state.directory.getIndField(position, &module_, &field_);
  return state.readLinks() && state.definition.GetIndLink(position, &module_, &field_);
}

bool CFieldListEntry::checkConsistency() const {
  return list_ ? list_->checkConsistency() : reportError(RecordsError::kNotOpen);
}

std::unique_lock<std::recursive_mutex> CFieldListEntry::lock() const {
  return list_ ? list_->lock() : std::unique_lock<std::recursive_mutex>();
}

CModuleFields& CFieldListEntry::directory() const { return list_->state_->directory; }

bool CFieldListEntry::getPictaraSession(CPictaraSession** session) {
  const auto guard = lock();
  return checkConsistency() && list_->getPictaraSession(session);
}

bool CFieldListEntry::getFieldUID(GUID* field) {
  *field = field_;
  return checkConsistency();
}

bool CFieldListEntry::getModuleClassUID(CLSID* module) {
  *module = module_;
  return checkConsistency();
}

bool CFieldListEntry::getModuleName(uint8_t language, CXString* name) {
  const auto guard = lock();
  return checkConsistency() && directory().getModuleName(module_, language, name);
}

bool CFieldListEntry::getModuleName(CXString* name) { return getModuleName(oiuGetModuleDefaultLanguage(), name); }

bool CFieldListEntry::getName(uint8_t language, CXString* name) {
  const auto guard = lock();
  bool found = false;
  return checkConsistency() && directory().getFieldNameIn(field_, module_, language, &found, name);
}

bool CFieldListEntry::getName(CXString* name) {
  const auto guard = lock();
  return checkConsistency() && directory().getFieldName(field_, module_, name);
}

bool CFieldListEntry::getFieldType(BaseType* type) {
  const auto guard = lock();
  return checkConsistency() && directory().getFieldType(field_, module_, type);
}

bool CFieldListEntry::getFieldFlags(uint32_t* flags) {
  const auto guard = lock();
  return checkConsistency() && directory().getFieldFlags(field_, module_, flags);
}

bool CFieldListEntry::getFieldValueInterpretation(ValueInterpretation* interpretation) {
  const auto guard = lock();
  return checkConsistency() && directory().getFieldValueInterpretation(field_, module_, interpretation);
}

bool CFieldListEntry::getStringEnumList(CStringEnumList** list) {
  const auto guard = lock();
  *list = nullptr;
  BaseType type{};
  if (!getFieldType(&type)) return false;
  if (type != BaseType::kStringList) return fail(RecordsError::kDoesNotApply);
  CInterfacePtr<IFieldSupport> fields;
  return directory().getFieldSupport(module_, fields.out()) &&
         newInitialized(list, list_->state_->session, fields, field_);
}

bool CFieldListEntry::getDefaultMasterCategoryName(CXString* name) {
  const auto guard = lock();
  if (!checkConsistency()) return false;
  if (field_ != record_field_uid::kCategories) return fail(Error::kBadArgument);
  const ErrorSilencer quiet;
  CInterfacePtr<IFieldSupport> fields;
  directory().getFieldSupport(module_, fields.out());
  const auto named = fields.as<IFieldSupport3>();
  if (!named || FAILED(named->GetFieldString(name))) name->clear();
  return true;
}
