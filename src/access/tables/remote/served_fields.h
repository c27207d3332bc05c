// The fields of a served table, as its stub has described them to a client. Never changes, so any thread may read it.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "interfaces/database/asset_tag_field.h"

struct IPack;

class ServedFields {
 public:
  /// Null when the stub's answer lacks something.
  static std::shared_ptr<const ServedFields> read(IPack* descriptions);

  int32_t count() const { return static_cast<int32_t>(fields_.size()); }

  /// Null when there is no such field.
  IAssetTagField* at(int32_t position) const;
  IAssetTagField* find(int32_t id) const;
  IAssetTagField* find(const GUID& guid) const;

  /// `language` may be `IMasterTable2::kLanguageInForce`.
  FieldDescription describe(IAssetTagField* field, int32_t language) const;
  /// A copy, and null when the stub has sent no names.
  CInterfacePtr<IPack> namesOf(IAssetTagField* field) const;
  CInterfacePtr<IPack> propertiesOf(IAssetTagField* field) const;

 private:
  std::vector<CInterfacePtr<IAssetTagField>> fields_;
  mutable std::mutex packs_;  ///< One thread uses a pack at a time.
};
