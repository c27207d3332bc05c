// One field of a catalog's record or category table: its name, type, index kind, options and links to module fields.
//
// Properties are read from the layout when first needed. Changes stay in the object until `Save`. One thread uses an
// object at a time.
#pragma once

#include <optional>

#include "base/containers/list_of.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/pack.h"
#include "model/fields/layout_table.h"

struct CAppEnv;
class CUserContext;
struct IFieldSupport;

/// A link from a catalog field to a field of a module.
struct FieldLink {
  CLSID module;
  GUID moduleField;
  bool active = true;
  CXString text = {};
};

class CFieldDef {
 public:
  /// As a language: the one in force.
  static constexpr uint8_t kDefaultLanguage = 255;
  /// The short ID of the records' categories field, which no layout stores.
  static constexpr int32_t kCategoriesFieldID = -1;

  CFieldDef();
  CFieldDef(const CFieldDef&) = delete;
  CFieldDef& operator=(const CFieldDef&) = delete;
  virtual ~CFieldDef();

  /// May be called again. `env` is borrowed, and needed only by `AddAllMatchingModuleFields`.
  bool initialize(CAppEnv* env, ICatalog* catalog, tLayoutTable table, const GUID& field, bool newlyCreated = false,
                  bool createGUIDOnSave = true);

  ICatalog* peekICatalog() const { return catalog_; }
  tLayoutTable getLayoutTable() const { return table_; }
  bool isNewlyCreated() const { return newlyCreated_; }
  bool isCategoriesField() const { return table_ == LayoutKind::kRecords && uid_ == record_field_uid::kCategories; }
  /// Both fail for a newly created field.
  bool getUID(GUID* uid) const;
  bool getShortID(int32_t* id) const;
  bool canBeDeleted() const;
  /// Whether the category tree is built on this field. The name field can still have an initial value.
  bool IsSpecialCategoryField(bool forInitialValue) const;

  // ---- Name, type and index kind
  bool loadName(uint8_t language = kDefaultLanguage);
  bool loadType();
  bool loadIndexKind();
  const GUID& uid() const { return uid_; }
  /// Valid after their `load` step.
  const CXString& name() const { return cache_.name; }
  BaseType type() const { return cache_.type.type; }
  const CXString& stringListName() const { return cache_.type.stringListTable; }
  int32_t indexKind() const { return cache_.indexKind; }

  bool getName(CXString* name, uint8_t language = kDefaultLanguage, bool reload = false);
  bool canSetName() const { return !isCategoriesField(); }
  bool setName(const CXString& name);
  void InvalidateNameLoaded() { cache_.nameLanguage.reset(); }

  bool getType(BaseType* type);
  /// Only for a newly created field. Name the field first: a string list is named after it.
  bool setType(BaseType type);
  bool getStringEnum(IStringListTable** table);

  bool supportsIndexKind() const { return true; }
  bool getIndexKind(int32_t* kind);
  bool getOriginalIndexKind(int32_t* kind);
  bool canSetIndexKind() const { return !isCategoriesField(); }
  bool setIndexKind(int32_t kind);
  bool indexWouldRebuild(int32_t kind) const;

  // ---- Options. A getter that cannot read them gives the default.
  /// A set of `field_flag`s.
  int32_t GetFlags();
  bool SetFlags(int32_t flags);
  bool hasFlag(int32_t flag) { return (GetFlags() & flag) != 0; }
  bool setFlag(int32_t flag, bool on);

  bool IsEditable(CUserContext* user);
  bool SetIsEditable(bool on) { return setFlag(field_flag::kUserEditable, on); }
  bool IsMandatory() { return hasFlag(field_flag::kMandatory); }
  bool SetIsMandatory(bool on) { return setFlag(field_flag::kMandatory, on); }
  bool GetHideFieldInSortPopup() { return hasFlag(field_flag::kHideInSortPopup); }
  bool SetHideFieldInSortPopup(bool on) { return setFlag(field_flag::kHideInSortPopup, on); }
  bool UseInitialValue() { return hasFlag(field_flag::kUseInitialValue); }
  bool SetUseInitialValue(bool on) { return setFlag(field_flag::kUseInitialValue, on); }
  bool GetWhenAdding() { return hasFlag(field_flag::kLinkWhenAdding); }
  bool SetWhenAdding(bool on) { return setFlag(field_flag::kLinkWhenAdding, on); }
  bool GetWhenUpdating() { return hasFlag(field_flag::kLinkWhenUpdating); }
  bool SetWhenUpdating(bool on) { return setFlag(field_flag::kLinkWhenUpdating, on); }
  bool GetWhenSaving() { return hasFlag(field_flag::kLinkWhenSaving); }
  bool SetWhenSaving(bool on) { return setFlag(field_flag::kLinkWhenSaving, on); }
  bool GetAddingReadAll() { return hasFlag(field_flag::kReadAllWhenAdding); }
  bool SetAddingReadAll(bool on) { return setFlag(field_flag::kReadAllWhenAdding, on); }
  bool GetUpdatingReadAll() { return hasFlag(field_flag::kReadAllWhenUpdating); }
  bool SetUpdatingReadAll(bool on) { return setFlag(field_flag::kReadAllWhenUpdating, on); }
  bool GetLinkToAllFields() { return hasFlag(field_flag::kLinkToAllMatching); }
  bool SetLinkToAllFields(bool on) { return setFlag(field_flag::kLinkToAllMatching, on); }

  CXString GetInitialValue();
  bool SetInitialValue(const CXString& value);
  ValueInterpretation getValueInterpretation();
  bool setValueInterpretation(ValueInterpretation interpretation);

  // ---- Links: the field's own, followed by those that a catalog migration left. Only its own can be edited.
  std::optional<std::vector<FieldLink>> links();
  bool CountLinks(int32_t* count);
  bool GetIndLink(int32_t index, CLSID* module, GUID* moduleField, bool* active = nullptr, CXString* text = nullptr);
  bool LinkExists(const CLSID& module, const GUID& moduleField);
  /// An index past the field's own links appends.
  bool AddLink(int32_t index, const CLSID& module, const GUID& moduleField);
  bool RemoveIndLink(int32_t index);
  bool MoveIndLink(int32_t from, int32_t to);
  /// Links every module field that has this field's GUID, its name, or `name`, which may be null.
  bool AddAllMatchingModuleFields(const CXString* name);
  /// The fields of one module that feed this field.
  bool GetAllMatchingFieldsForModule(const CLSID& module, IFieldSupport* moduleFields, CListOf<GUID>& fields);

  /// What could not be written stays changed, so a second call tries it again.
  bool Save(bool showProgress = false);
  /// Also deletes the field's string list when no other field uses it.
  bool Delete();

 private:
  /// What has been read from the layout, and what has been changed since.
  struct Cache {
    CXString name;
    std::optional<uint8_t> nameLanguage;
    std::optional<CXString> newName;
    tTypedString type;
    bool typeLoaded = false;
    CInterfacePtr<IStringListTable> stringList;
    int32_t indexKind = 0;
    std::optional<int32_t> storedIndexKind;
    bool indexKindChanged = false;
    CInterfacePtr<IPack> options;
    bool optionsChanged = false;
  };

  bool checkBound() const;
  bool loadPack();
  int32_t defaultFlags() const;
  template <class Value>
  bool putOption(FourCC key, const Value& value);

  CInterfacePtr<IPack> assureCustomLinks();
  bool storeCustomLinks(IPack* links);
  bool getAllMatchingFields(IFieldSupport* moduleFields, CListOf<GUID>& fields);
  std::optional<CXString> nameForMatching() const;

  bool addToLayout();
  bool saveName();
  bool saveIndexKind(bool showProgress);
  bool saveOptions();
  void dropUnusedNewStringList();

  CAppEnv* env_ = nullptr;
  CInterfacePtr<ICatalog> catalog_;
  tLayoutTable table_ = LayoutKind::kRecords;
  CInterfacePtr<ITableLayout> layout_;
  GUID uid_;
  bool newlyCreated_ = false;
  bool createGUIDOnSave_ = false;
  Cache cache_;
};
