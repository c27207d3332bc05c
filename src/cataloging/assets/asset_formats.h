// The file formats of an asset handling set, in the order in which they are tried.
#pragma once

#include "cataloging/assets/handling_set_object.h"
#include "interfaces/assets/filter_mgr.h"

class CAssetFormat final : public HandlingSetObject {
 public:
  CAssetFormat() : HandlingSetObject("AssetFormat") {}

  bool initialize(CPictaraSession* session, int32_t index, CAppEnv* env);
  void reset() override;

  bool getExtension(CXString* extension) const;
  bool getFileFormat(CXString* format) const;
  bool getName(uint8_t language, CXString* name) const;
  bool getFileType(CXString* type) const;
  bool getFileCreator(CXString* creator) const;
  bool getFilterClassUID(CLSID* filter) const;
  bool getFormatIndexInFilter(int32_t* index) const;
  bool getIsActive(bool* active) const;
  bool setIsActive(bool active);
  bool getIsAvailable(bool* available) const;
  bool hasSetup() const;
  bool showSetupDialog(bool* changed);
  bool showAboutDialog();

 private:
  bool checkConsistency() const { return filters() && entry_; }

  CInterfacePtr<IFormatEntry> entry_;
};

class CAssetFormats final : public HandlingSetObject {
 public:
  CAssetFormats() : HandlingSetObject("AssetFormats") {}

  bool countAssetFormat(int32_t* count) const;
  bool getAssetFormat(int32_t index, CAssetFormat** format) const;
  /// `name` is an extension, which ":" or "-" and a display name may follow. Case is ignored.
  bool getAssetFormat(const CXString& name, CAssetFormat** format) const;
  bool moveAssetFormat(int32_t from, int32_t to);
  bool addNewAssetFormat();
  bool removeAssetFormat(int32_t index);

 private:
  bool getAssetFormatIndexFromName(const CXString& name, int32_t* index) const;
};
