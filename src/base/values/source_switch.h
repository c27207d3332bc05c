// Tells a record which module's values follow, and gives it its earlier source back at the end of the scope.
#pragma once

#include "interfaces/catalog/asset_information.h"
#include "interfaces/plugins/field_support.h"
#include "platform/com/interface_ptr.h"

class SourceSwitch {
 public:
  explicit SourceSwitch(IAssetInformation* record) : nesting_(queryInterface<IAssetInformationSrc2>(record)) {
    if (nesting_) {
      nesting_->getSource(&savedModule_, savedFields_.out());
    } else {
      plain_ = queryInterface<IAssetInformationSrc>(record);
    }
  }
  SourceSwitch(const SourceSwitch&) = delete;
  SourceSwitch& operator=(const SourceSwitch&) = delete;
  ~SourceSwitch() {
    if (switched_) set(savedModule_, savedFields_);
  }

  /// False for a record that cannot be told.
  explicit operator bool() const { return nesting_ || plain_; }

  void set(const CLSID& module, IFieldSupport* fields) {
    switched_ = true;
    if (nesting_) nesting_->setSource(module, fields);
    if (plain_) plain_->setSource(module, fields);
  }

 private:
  CInterfacePtr<IAssetInformationSrc2> nesting_;
  CInterfacePtr<IAssetInformationSrc> plain_;
  CLSID savedModule_;
  CInterfacePtr<IFieldSupport> savedFields_;
  bool switched_ = false;
};
