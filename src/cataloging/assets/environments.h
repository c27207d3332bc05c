// How the model's asset objects reach the stores of their handling set.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/interface_ptr.h"

class CPictaraSession;
struct CAppEnv;

namespace cataloging {

/// An empty name stands for the default set. Null on failure, and without a session.
CAppEnv* environmentOf(CPictaraSession* session, const CXString& handlingSet);

/// Empty, with an error that names the module, unless the set lets it play the role.
CInterfacePtr<IPlugInModule> getEnabledModule(CAppEnv* env, const CLSID& id, ModuleRole role);

inline bool isXMLReference(const CXString& text) { return text.view().starts_with(u"<?xml"); }
/// From an XML asset reference or a path.
CInterfacePtr<IAssetAccess> accessFromString(CAppEnv* env, const CXString& text);
/// The name under which the asset was stored.
bool getStoredName(IAssetAccess* asset, CXString* name);

}  // namespace cataloging
