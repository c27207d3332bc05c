// The metadata template and the permission template that the new records of a run get.
#pragma once

#include "cataloging/run/asset_helpers.h"
#include "interfaces/values/pack.h"

class CPrefsFieldDef;
class CPrefsFieldList;
struct ICatalog;

namespace cataloging {

enum class TextFill : int32_t { kReplace = 0, kAppend = 1, kPrepend = 2 };

/// A text that stands at that end already is not added again.
CXString filledText(const CXString& current, const CXString& addition, TextFill fill);
/// Each keyword is a line, and is there once.
CXString filledKeywords(const CXString& current, const CXString& addition, TextFill fill);

class RecordTemplates {
 public:
  RecordTemplates(CAppEnv* env, ITableLayout* layout);
  ~RecordTemplates();

  /// Finds the template that the handling set names, if it uses one.
  bool initMetadataFieldList();
  /// An empty name stands for the first template that the user may use, if there is one.
  bool initPermissions(ICatalog* catalog, const CXString& name);

  bool applyMetadataFieldList(IAssetInformation* record) const;
  bool applyPermissionTemplate(IAssetInformation* record) const;

 private:
  bool applyEntry(const CPrefsFieldDef& entry, IAssetInformation* record) const;

  CAppEnv* const env_;
  const CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<CPrefsFieldList> fields_;
  CInterfacePtr<IPack> permissions_;
};

}  // namespace cataloging
