// Catalogs that write what people enter back into the files.
#pragma once

#include "model/fields/field_def.h"
#include "services/sets/asset_handling_sets.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"

// Puts the tests into the environment of a handling set that writes metadata, and lets them choose
// with `writeBack` which fields are saved to the files.
class WritingCatalogTest : public CatalogingTest {
 protected:
  WritingCatalogTest() {
    const CXString name = u"Writing";
    CRefPtr<CAssetHandlingSets> sets;
    // The order matters: the set has to exist before its environment can be fetched by name into
    // `env_`.
    EXPECT_TRUE(CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
                sets->createSet(name, false, packs::record(handling_key::kWriteMetadata, int32_t{1})) &&
                model_.session->getAppEnv(name, &env_));
  }

  void writeBack(const GUID& field) {
    CFieldDef definition;
    EXPECT_TRUE(definition.initialize(env_, catalog(), LayoutKind::kRecords, field) && definition.SetWhenSaving(true) &&
                definition.Save());
  }
};
