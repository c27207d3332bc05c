// The filter manager of one asset handling set. Modules and table are made when they are first needed, under the lock
// of the asset-store manager that is its host. Filters are called outside it, on any number of threads at once.
#pragma once

#include <atomic>

#include "access/assets/common/forward_query.h"
#include "access/assets/common/manager_link.h"
#include "access/assets/common/modules.h"
#include "access/assets/filters/format_entry.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/network/target.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/field_support.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/plugins/read_ahead.h"

class CFilterMgr final : public ComObject<IFilterMgr, IFilterMgr2, IFilterMgr3, IFilterMgr4, IFilterMgrReadAhead,
                                          IMessageSink, IModulesReload> {
 public:
  /// Not while another thread uses the manager.
  HRESULT Initialize(IUnknown* host, IOptions* options) override { return start(host, options, false); }
  HRESULT Initialize2(IUnknown* host, IOptions* options) override { return start(host, options, true); }
  HRESULT Shutdown() override;
  HRESULT ReloadModules() override;

  HRESULT GetModuleCount(int32_t* count) override;
  HRESULT GetModuleClassID(int32_t index, CLSID* id) override;
  HRESULT GetModule(const CLSID& id, IPlugInModule** module) override;
  HRESULT GetModuleName(const CLSID& id, uint8_t language, CXString* name) override;
  HRESULT SetupGenericFilter() override;

  // The table: format_table.cpp
  HRESULT BuildFormatTable() override;
  /// It is the handling set that stores the list.
  HRESULT SaveFormatTable() override { return S_OK; }
  HRESULT UpdateFormatTable() override;
  HRESULT GetFormatCount(int32_t* count) override;
  HRESULT GetFormatEntry(int32_t index, IFormatEntry** entry) override;
  HRESULT MoveFormatEntry(int32_t from, int32_t to) override;
  HRESULT RemoveFormatEntry(int32_t index) override;

  // Running the filters: filter_walks.cpp
  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override {
    return read(asset, asset, record, Generic::kIncluded);
  }
  HRESULT GetAssetInformation2(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record) override {
    return read(asset, source, record, Generic::kIncluded);
  }
  HRESULT GetAssetInformationNoGeneric(IAssetAccess* asset, IAssetInformation* record) override {
    return read(asset, asset, record, Generic::kLeftOut);
  }
  HRESULT GetAssetObject(IAssetAccess* asset, const IID& iid, int32_t width, int32_t height, void** object,
                         IAssetAccess** cache) override {
    return makeAssetObject(asset, {iid, width, height, object}, cache, Generic::kIncluded);
  }
  HRESULT GetAssetObjectNoGeneric(IAssetAccess* asset, const IID& iid, int32_t width, int32_t height, void** object,
                                  IAssetAccess** cache) override {
    return makeAssetObject(asset, {iid, width, height, object}, cache, Generic::kLeftOut);
  }
  HRESULT WriteAssetInformation(IAssetInformation* record, IAssetAccess* asset) override;
  HRESULT NewReadAhead(IAssetAccess* asset, IReadAhead** work) override;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return E_NOTIMPL; }

  /// One format of a filter, with the interfaces that the filter has.
  struct Callee {
    Callee(const CLSID& moduleID, IFilter* itsFilter, int32_t formatIndex);

    CLSID module;
    CInterfacePtr<IFilter> filter;
    CInterfacePtr<IFieldSupport> fields;
    CInterfacePtr<IFilterReadAhead> readAhead;
    int32_t format;
  };

 private:
  enum class Generic { kLeftOut, kIncluded };
  using Table = std::vector<CInterfacePtr<CFormatEntry>>;

  struct ObjectRequest {
    IID iid;
    int32_t width;
    int32_t height;
    void** object;

    HRESULT askFilter(IFilter* filter, IAssetAccess* asset, int32_t format) const;
  };

  HRESULT forwardQuery(const IID& iid, void** object) override { return assets::forwardQuery(host_, iid, object); }
  HRESULT start(IUnknown* host, IOptions* options, bool withStoredList);
  void reloadIfAsked();
  assets::ModuleList& modules();
  CInterfacePtr<IFilter> genericFilter();

  Table& table();
  bool isInTable(int32_t index) const { return index >= 0 && index < std::ssize(table_); }
  HRESULT mergeFormats();
  HRESULT mergeFormatsOf(const tModuleDesc& module, bool addNew);
  bool claimEntry(const FormatDescription& format, IFilter* filter, int32_t index, bool onlyItsOwn);

  /// What a walk needs, as it was when the walk began. It serves until the table changes.
  struct Callees {
    bool areThoseOf(const Table& table, IOptions* currentOptions) const;
    bool catalogUnknownFormats() const;

    std::vector<Callee> formats;
    Callee generic;
    CInterfacePtr<IOptions> options;
  };

  std::shared_ptr<const Callees> callees();
  CInterfacePtr<IAssetAccess> wrap(IAssetAccess* asset, IAssetAccess* source) const;
  HRESULT read(IAssetAccess* asset, IAssetAccess* source, IAssetInformation* record, Generic generic);
  HRESULT makeAssetObject(IAssetAccess* asset, const ObjectRequest& request, IAssetAccess** cache, Generic generic);

  CallLock lock_ = std::make_shared<std::recursive_mutex>();
  std::atomic<bool> reloadAsked_ = false;
  SharedRef<IUnknown> host_;
  CInterfacePtr<IOptions> options_;
  bool withStoredList_ = false;
  assets::ModuleList modules_;
  Table table_;
  std::shared_ptr<const Callees> callees_;
};

namespace assets {

/// Shows the setup of the filter of last resort, where it has one.
HRESULT setUpGenericFilter(IFilterMgr* filters, bool* changed);

}  // namespace assets
