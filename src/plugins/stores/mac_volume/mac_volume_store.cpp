// Notes for Macintosh clients where the files on shared volumes and removable media lie.
#include "base/com/module.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/stores/mac_volume/mac_reference.h"
#include "plugins/stores/mac_volume/mac_reference_pack.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

constexpr auto kNone = ValueInterpretation::kNone;
constexpr auto kBytes = ValueInterpretation::kDataSize;

/// The fields that a file's record has on a Macintosh.
constexpr tFieldInfoRec kFields[] = {
    {kAssetID, BaseType::kInteger, 10008, {}, kIdentifying, kNone},
    {kDataSize, BaseType::kInteger, 10000, {}, kIdentifying, kBytes},
    {kResourceForkSize, BaseType::kInteger, 10001, {}, kPlain, kBytes},
    {kAssetCreated, BaseType::kDate, 10006, {}, kPlain, kNone},
    {kAssetModified, BaseType::kDate, 10007, {}, kPlain, kNone},
    {kAssetModificationID, BaseType::kString, 10009, {}, kIdentifying, kNone},
    {kServerName, BaseType::kString, 10016, {}, kLocating, kNone},
    {kVolumeName, BaseType::kString, 10017, {}, kLocating, kNone},
    {kFolderName, BaseType::kString, 10018, {}, kLocating | field_flag::kUserEditable, kNone},
    {kAssetName, BaseType::kString, 10015, {}, kLocating, kNone},
    {kCategories, BaseType::kString, 10010, {}, kFiling, kNone},
    {"AF4B2E17-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10011, {}, kPlain, kNone},
    {"AF4B2E18-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10012, {}, kPlain, kNone},
    {"AF4B2E19-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10002, {}, kPlain, kNone},
    {"AF4B2E1B-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10003, {}, kPlain, kNone},
    {"AF4B2E1C-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10004, {}, kPlain, kNone},
    {"AF4B2E1D-5F6A-11D2-8F20-0000C0E166DC"_guid, BaseType::kString, 10005, {}, kPlain, kNone},
    {"4CD8D7E1-C93B-11D5-B5C7-0050BAEBA6C7"_guid, BaseType::kString, 10013, {}, kPlain, kNone},
};

// Its number 10014 is the one that kFields leaves out between 10000 and 10018, so no number occurs
// twice in the two tables.
constexpr tFieldInfoRec kCategoryFields[] = {{category_field_uid::kFolderReference, BaseType::kData, 10014}};

/// Kept, though nothing here uses them.
struct MacVolumeOptions {
  // All three start as false, so a dialog on fresh options shows the "off" buttons selected.
  bool first = false;
  bool second = false;
  bool third = false;
};

// Ties each GUID to one member. Setup hands this table to editOptions together with the store's
// options.
constexpr OptionTable kOptions(Option("83CBF488-7510-11D4-9BED-000502BBDBCD"_guid, &MacVolumeOptions::first),
                               Option("C50D5C3E-68B5-11D2-8F2A-0000C0E166DC"_guid, &MacVolumeOptions::second),
                               Option("A94E9550-5FDC-4C58-A250-6758010166CA"_guid, &MacVolumeOptions::third));

// Shows each option as a pair of radio buttons, one for off and one for on. InitDialog selects one
// of each pair, and ExitDialog reads them back into the same options object.
class CMacFileSetupDlg final : public PlugInDialog {
 public:
  explicit CMacFileSetupDlg(MacVolumeOptions& options) : PlugInDialog("DlgSetupMacVolumeStore"), options_(options) {}

  bool InitDialog() override {
    for (const auto& [off, on, option] : kChoices) SetRadioValue(options_.*option ? on : off, 1);
    return true;
  }
  // The note belongs to the third option and is visible only while its "on" button is selected.
  void EnableButtons() override { ShowHideItem(kThirdNote, GetRadioValue(kThirdOn) != 0); }
  void ExitDialog(bool) override {
    // Only the "off" button is asked, so an option counts as on whenever that button is not
    // selected.
    for (const auto& [off, on, option] : kChoices) options_.*option = GetRadioValue(off) == 0;
  }

 private:
  // Named because EnableButtons needs it as well as the table; both must mean the same button.
  static constexpr int32_t kThirdOn = 8;
  static constexpr int32_t kThirdNote = 9;
  struct Choice {
    int32_t off;
    int32_t on;
    bool MacVolumeOptions::*option;
  };
  // The numbers must match the items of the dialog "DlgSetupMacVolumeStore". A new option needs a
  // row here, and both InitDialog and ExitDialog then handle it.
  static constexpr Choice kChoices[] = {
      {3, 4, &MacVolumeOptions::first}, {5, 6, &MacVolumeOptions::second}, {7, kThirdOn, &MacVolumeOptions::third}};

  // A reference to the caller's options, which must outlive the dialog.
  MacVolumeOptions& options_;
};

// Works on both sides of an exchange: it makes the references that describe files, and it answers
// the requests that such references send to servers. What is common to volume stores comes from
// CVolumeStore.
class CMacVolumeStore final : public ComDerived<CVolumeStore, IAssetStore2> {
 public:
  CMacVolumeStore() : ComDerived(kFields, kCategoryFields) {}

  HRESULT HasSetup() override { return S_OK; }
  HRESULT Setup(bool* changed) override { return editOptions<CMacFileSetupDlg>(kOptions, options(), changed); }

  // Writes through the pointer without a check, so the caller must pass a string.
  HRESULT GetFieldString(CXString* text) override {
    *text = u"$Sources";
    return S_OK;
  }

  // Choosing a file through this store is not offered; callers get E_NOTIMPL and no asset.
  HRESULT ChooseAssetEx(uint32_t, const CXString&, int32_t*, IAssetAccess**) override { return E_NOTIMPL; }

 private:
  // The reference gets the store's own context, from which describe takes the sharing information
  // and the servers.
  CInterfacePtr<CVolumeReference> newReference(bool mayAskServers) override {
    return makeObject<CMacFileAssetRef>(context(), mayAskServers);
  }
  Pack answer(PackView request) override {
    // The sharing information is dereferenced and must be there; the servers are passed on as a
    // pointer and may be null.
    return answerMacPathRequest(*context().sharing, request, context().servers);
  }
};

// Uses the class ID that CMacFileAssetRef gives its references, which ties a reference to this
// store.
constexpr ComponentClass kClasses[] = {
    componentClass<CMacVolumeStore>(CLSID_MacVolumeStore, "Orvid.AssetStore.MacFile.1", "Orvid Mac OS File AssetStore",
                                    CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)
