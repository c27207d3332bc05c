// The built-in asset action that catalogs assets. A destination module gets it in order to offer and run the cataloging
// of its results. One thread uses it at a time.
#pragma once

#include <vector>

#include "interfaces/assets/asset_action.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"
#include "services/heap/ref.h"

class CCatalogCollection;
class CPictaraSession;

class CActionCataloger final : public ComObject<IParametersDialog, IAssetAction> {
 public:
  using Records = std::vector<CInterfacePtr<IAssetTag>>;

  /// `sources` are the records from which the assets came, in the assets' order; an entry may be empty. Empty without
  /// a session or a collection.
  static CInterfacePtr<CActionCataloger> createActionCataloger(CPictaraSession* session,
                                                               IAssetTagSuperCollection* catalogs,
                                                               Records sources = {});

  CActionCataloger(CPictaraSession* session, IAssetTagSuperCollection* catalogs, Records sources);
  ~CActionCataloger() override;

  HRESULT GetDialogFlags(uint32_t* flags) override;
  HRESULT EditParameters(IPackSDK* source, IPackSDK* result) override;
  HRESULT RunAction(IAssetAccessCollection2* assets, IPackSDK* parameters, bool interactive,
                    IAssetAccessCollection2* results) override;
  const std::vector<tRecordRec>& newRecords() const { return newRecords_; }

 private:
  CRefPtr<CCatalogCollection> openTarget(int32_t index) const;

  const CRefPtr<CPictaraSession> session_;
  const CInterfacePtr<IAssetTagSuperCollection> catalogs_;
  const Records sources_;
  std::vector<tRecordRec> newRecords_;
};

CInterfacePtr<IPackSDK> newRecordPackSDK();
