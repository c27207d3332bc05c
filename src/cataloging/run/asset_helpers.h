// Small steps on assets and records that the parts of the cataloger share. Results are empty on failure.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/plugins/field_support.h"
#include "interfaces/values/query.h"
#include "model/session/app_env.h"
#include "platform/media/photo_moment.h"
#include "platform/system/file_system.h"

namespace cataloging {

/// The display name, else the plain one, in composed form.
std::optional<CXString> getAssetName(IAssetAccess* asset);
CInterfacePtr<IAsset> assetOf(CAppEnv* env, IAssetAccess* access);
/// The same for a record whose present reference may say more of the file, as where the computer has it that shares it.
CInterfacePtr<IAsset> nextAssetOf(CAppEnv* env, IAssetTag* record, IAssetAccess* access);
CInterfacePtr<IAssetAccess> accessOf(IAsset* asset, uint32_t flags = 0);
/// The record's own asset.
CInterfacePtr<IAssetAccess> accessOf(CAppEnv* env, IAssetTag* record, uint32_t flags = 0);
/// Of the record's own asset, even where that has gone. Null if it cannot be read. `asset` keeps the references.
CInterfacePtr<IAssetRef> innermostReference(CAppEnv* env, IAssetTag* record, CInterfacePtr<IAsset>* asset);
bool isSameAsset(IAssetAccess* a, IAssetAccess* b);
/// A file or folder of the file system.
bool isPlainFile(IAssetAccess* asset);
/// Fails for a file of the file system that cannot be opened.
bool checkMayRead(IAssetAccess* asset);
/// Reports, in place of any other error but a cancel, that reading the asset has failed for a reason of `errno`.
bool failToRead(IAssetAccess* asset, int reason);
/// Nothing for what is no file of the file system.
std::optional<platform::FileStatus> fileStatusOf(IAssetAccess* asset);
/// Lists what lies inside the asset.
CInterfacePtr<IAssetParser> parserOf(CAppEnv* env, IAssetAccess* asset);

/// An asset's reference as records and options store it.
std::optional<std::vector<uint8_t>> saveAsset(IAsset* asset);
CInterfacePtr<IAsset> loadAsset(CAppEnv* env, std::span<const uint8_t> reference);
/// In a catalog that several computers use, the asset's references then also name the disk of this one.
void nameDiskIn(ICatalog* catalog, IAsset* asset);
/// `container`, which may be null, is the record of the asset that this one lies in.
bool setReference(IAssetTag* record, IAsset* asset, IAssetTag* container);
/// For a new record with the reference of one in another catalog, perhaps of another computer. Does not save.
void takeOverReference(CAppEnv* env, IAssetTag* record);
/// For the record of a file that lies on another disk than its reference says, or has another time there: makes the
/// reference anew, and answers true. With `learnsContents` also where it doesn't know what the file holds, as in
/// records of former versions. Does not save.
bool followMedium(CAppEnv* env, IAssetTag* record, IAssetAccess* file, bool learnsContents = false);
/// Whether the photo at the path was taken at another moment than the one that the record has read.
bool isOfOtherMoment(CAppEnv* env, IAssetTag* record, const std::string& path,
                     media::Clocks clocks = media::Clocks::kAgree);
/// Whether the file holds what the record has read, or is a photo of its name and moment: other programs write keywords
/// and corrections into photos. Smaller copies have these, too, and a burst has several photos of one moment.
bool isSameOrEdited(CAppEnv* env, IAssetTag* record, IAssetAccess* file);
/// When the photo was taken that the record has read. Empty where it didn't tell.
std::string momentOf(CAppEnv* env, IAssetTag* record);
/// How the document was begun that the record has read. Empty where it didn't tell.
std::string originOf(CAppEnv* env, IAssetTag* record);
std::string originOf(IAsset* document);
/// Where the record's file should lie on its removable medium or network drive, which may be mounted elsewhere than
/// before, or on another computer. Empty while that is away, and for a file elsewhere.
std::string placeOnMedium(CAppEnv* env, IAssetTag* record);
/// What tells the file that the record has read from all others on its disk. Empty where the disk didn't tell.
std::string identityOf(CAppEnv* env, IAssetTag* record);
std::string identityOf(IAsset* fileOrFolder);
/// Whether a run has found the record's file missing, so that what lies there now is hardly a new version of it.
bool hasGone(CAppEnv* env, IAssetTag* record);
/// A mark of what the record has read. Empty where it has none, as after a change that the program itself has made.
/// With `areFormer` that of a former version, which only tells files of one name.
std::string contentsOf(CAppEnv* env, IAssetTag* record, bool areFormer = false);
/// Whether the file holds what the record has read, or the parts that a former version has read. Nothing where that
/// isn't known.
std::optional<bool> holdsContentsOf(CAppEnv* env, IAssetTag* record, const std::string& path);
/// Whether the disk tells that another file lies there. Programs save by making one, and so do backups and other disks.
bool hasOtherNumber(CAppEnv* env, IAssetTag* record, const std::string& path);
/// Also where it has been renamed, or moved on its disk, between the two.
bool isSameFile(IAsset* asset, IAsset* other);

std::optional<int32_t> integerOption(CAppEnv* env, const GUID& option);

bool hasField(ITableLayout* layout, const GUID& field);
bool isIndexed(ITableLayout* layout, const GUID& field);
bool wants(IAssetInformation* record, const GUID& field);
bool hasValue(IAssetInformation* record, const GUID& field);
std::optional<CXString> textOf(IAssetInformation* record, const GUID& field);
int32_t idOf(IAssetTag* record);
std::vector<int32_t> categoriesOf(IAssetTagCategories* record);
bool isInCategory(IAssetTagCategories* record, int32_t category);
/// Whether the pending error says that somebody has deleted a record since it was found. Then it is dropped.
bool wasDeletedMeanwhile();

/// While it lives, what is written into a cataloging tag follows the links of the cataloger's own fields.
class [[nodiscard]] HostModuleScope {
 public:
  explicit HostModuleScope(IAssetInformationSrc2* tag);
  HostModuleScope(const HostModuleScope&) = delete;
  HostModuleScope& operator=(const HostModuleScope&) = delete;
  ~HostModuleScope() { tag_->setSource(module_, fields_); }

 private:
  IAssetInformationSrc2* const tag_;
  CLSID module_;
  CInterfacePtr<IFieldSupport> fields_;
};

}  // namespace cataloging
