// The component face of a drag's data. It may outlive what it stands for, which cuts the link when
// it goes. Main thread only.
#pragma once

#include "interfaces/transfer/data_object.h"
#include "platform/com/com_object.h"

class ZT_IDataObject final : public ComObject<IDataObject>, public gui::DataSource {
 public:
  explicit ZT_IDataObject(const gui::DataSource& source) : source_(&source) {}

  /// From here on it offers nothing.
  void Disconnect() { source_ = nullptr; }

  HRESULT GetData(gui::DataFormat format, gui::DataBytes* bytes) override;
  HRESULT QueryGetData(gui::DataFormat format) override;
  HRESULT EnumFormatEtc(IEnumFORMATETC** formats) override;

  std::vector<gui::DataFormat> formats() const override;
  std::optional<gui::DataBytes> data(gui::DataFormat format) const override;

 private:
  const gui::DataSource* source_;
};
