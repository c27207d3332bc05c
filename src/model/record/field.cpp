#include "model/record/field.h"

#include <optional>

#include "base/values/pack_access.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/other_photo.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/catalog/catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/fields/field_definition.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "model/record/value_store.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permission_helper.h"

CField::CField() : CObjectHeap("Field") {}

CField::~CField() { reset(); }

// Initializing takes no lock: nobody else has the field yet, and the parent's lock, which is held, comes after it.
bool CField::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, const GUID& field,
                        CRecord* record) {
  return owner_.bind(parent, session, collection, record) && bindField(field);
}

bool CField::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, const GUID& field,
                        int32_t categoryID) {
  return owner_.bind(parent, session, collection, categoryID) && bindField(field);
}

bool CField::bindField(const GUID& field) {
  field_ = field;
  layout_ = owner_.getLayout();
  shortID_ = pseudo_field::kCategories;
  return layout_ && (isCategoriesField() || SUCCEEDED(layout_->getFieldID(field, &shortID_)));
}

void CField::reset() {
  const std::scoped_lock guard(lock_);
  layout_.release();
  owner_.reset();
}

bool CField::isCategoriesField() const { return !owner_.isCategory() && field_ == record_field_uid::kCategories; }

bool CField::isInLayout() const {
  if (!layout_ || isCategoriesField()) return layout_;
  // A field that was made anew under the same UID has another ID.
  const ErrorSilencer quiet;
  int32_t currentID = 0;
  return SUCCEEDED(layout_->getFieldID(field_, &currentID)) && currentID == shortID_;
}

bool CField::checkConsistency() const {
  if (!isInLayout() && !owner_.isClosed()) return fail(RecordsError::kFieldGone);
  return owner_.checkConsistency();
}

bool CField::readType(BaseType* type) const {
  tTypedString described;
  if (FAILED(layout_->getFieldType(field_, &described))) return false;
  *type = described.type;
  return true;
}

template <class Work>
bool CField::withValues(bool changes, Work work) const {
  CPictaraSession* session = owner_.session();
  if (owner_.isCategory()) {
    CategoryValueStore store(owner_.categories(), owner_.id(), field_);
    return (!changes || CPermissionHelper::checkPermission(session, owner_.categories(), owner_.id(),
                                                           permission::kModifyCategories)) &&
           work(store);
  }
  const bool needsAll = changes || field_ == record_field_uid::kThumbnail;
  const auto use = needsAll ? CRecord::TagUse::kAny : CRecord::TagUse::kReadWithoutThumbnail;
  return owner_.record()->withAssetTag(use, [&](IAssetTag* tag) {
    RecordValueStore store(tag, field_);
    if (!changes) return work(store);
    const auto thumbnail = [&] {
      const ErrorSilencer mayBeNone;
      FieldValue value = BytesValue();
      return field_ == record_field_uid::kThumbnail && store.read(&value) ? std::optional(value) : std::nullopt;
    };
    const auto former = thumbnail();
    if (!CPermissionHelper::checkPermission(session, tag, permission::kModifyRecords) || !work(store)) return false;
    // Programs that copy all fields write back what the record has got from its asset.
    if (thumbnail() == former) return true;
    // One that can't be read makes room for that of the asset.
    const ErrorSilencer quiet;
    return cataloging::AssetNotes::noteThumbnail(tag, bool(cataloging::thumbnailIn(tag)));
  });
}

bool CField::getPictaraSession(CPictaraSession** session) {
  const std::scoped_lock guard(lock_);
  return checkConsistency() && shareRef(owner_.session(), session);
}

bool CField::getParent(IRef** parent) {
  const std::scoped_lock guard(lock_);
  return shareRef(owner_.parent(), parent);
}

uint32_t CField::hashCode() const {
  return identityHash(field_.Data1 + field_.Data2 + field_.Data3 + owner_.identitySum());
}

bool CField::equals(const CField* other) const {
  return other && field_ == other->field_ && owner_.isSameAs(other->owner_);
}

bool CField::getFieldUID(GUID* field) {
  const std::scoped_lock guard(lock_);
  *field = field_;
  checkConsistency();
  return true;
}

bool CField::getFieldType(BaseType* type) {
  const std::scoped_lock guard(lock_);
  return checkConsistency() && readType(type);
}

bool CField::getValueInterpretation(int32_t* interpretation) {
  const std::scoped_lock guard(lock_);
  CInterfacePtr<IPack> options;
  if (!checkConsistency() || FAILED(layout_->getFieldPack(field_, options.out()))) return false;
  *interpretation = 0;
  return packs::readIfPresent(options, field_property::kValueInterpretation, interpretation);
}

bool CField::getFieldDefinition(CFieldDefinition** definition) {
  const std::scoped_lock guard(lock_);
  *definition = nullptr;
  if (!owner_.collection()) return fail(RecordsError::kNotOpen);
  CRefPtr<CCatalog> catalog;
  return owner_.collection()->getCatalog(catalog.out()) &&
         newInitialized(definition, this, owner_.session(), catalog, layout_, owner_.kind(), field_);
}

ITableLayout* CField::peekITableLayout() {
  const std::scoped_lock guard(lock_);
  return isInLayout() ? layout_.get() : nullptr;
}

bool CField::getHasValue(bool* hasValue) {
  const std::scoped_lock guard(lock_);
  if (!checkConsistency()) return false;
  *hasValue = isCategoriesField();
  return *hasValue || withValues(false, [&](ValueStore& store) {
    if (!store.hasValue(hasValue)) return false;
    if (!*hasValue || field_ != record_field_uid::kCheckOutUser) return true;
    // A check-in leaves an empty name behind.
    FieldValue user = CXString();
    if (!store.read(&user)) return false;
    *hasValue = !std::get<CXString>(user).isEmpty();
    return true;
  });
}

bool CField::getValue(FieldValue* value) {
  const std::scoped_lock guard(lock_);
  if (!checkConsistency()) return false;
  if (isCategoriesField()) return fail(RecordsError::kNotAPlainField);
  return withValues(false, [&](ValueStore& store) {
    bool present = false;
    BaseType type{};
    if (!store.hasValue(&present)) return false;
    if (!present) return reportError(RecordsError::kNoValue);
    if (!readType(&type)) return false;
    auto found = emptyValueOf(type);
    if (!found) return reportError(RecordsError::kDoesNotApply);
    if (!store.read(&*found)) return false;
    *value = std::move(*found);
    return true;
  });
}

bool CField::getValue(std::span<int32_t> ids, int32_t* count) {
  FieldValue value;
  if (!getValue(&value)) return false;
  const auto* list = std::get_if<StringListValue>(&value);
  if (!list) return fail(RecordsError::kDoesNotApply);
  *count = static_cast<int32_t>(list->size());
  if (list->size() > ids.size()) return fail(Error::kBadArgument);
  std::ranges::copy(*list, ids.begin());
  return true;
}

bool CField::setValue(const FieldValue& value) {
  const std::scoped_lock guard(lock_);
  return checkConsistency() && withValues(true, [&](ValueStore& store) {
           if (isCategoriesField()) return reportError(RecordsError::kNotAPlainField);
           bool available = false;
           BaseType type{};
           if (!store.hasField(&available) || !readType(&type)) return false;
           const auto form = emptyValueOf(type);
           if (!available || !form || form->index() != value.index()) return reportError(RecordsError::kDoesNotApply);
           return store.write(value);
         });
}

bool CField::clearValue() {
  const std::scoped_lock guard(lock_);
  return checkConsistency() && withValues(true, [](ValueStore& store) { return store.clear(); });
}
