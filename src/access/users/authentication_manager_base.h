// What every form of the authentication manager refuses: servers have no list of products and no groups of clients.
#pragma once

#include "interfaces/users/authentication_manager.h"

struct AuthenticationManagerBase : IAuthenticationManager {
  HRESULT getAvailableProductList(IPack**) override { return E_NOTIMPL; }
  HRESULT createOpenCatalogClientGroup(const CXString&, IPack**) override { return E_NOTIMPL; }
  HRESULT renameOpenCatalogClientGroup(const CXString&, const CXString&) override { return E_NOTIMPL; }
  HRESULT saveOpenCatalogClientGroup(const CXString&, IPack*) override { return E_NOTIMPL; }
  HRESULT deleteOpenCatalogClientGroup(const CXString&) override { return E_NOTIMPL; }
  HRESULT getOpenCatalogClientGroupNames(IPack**) override { return E_NOTIMPL; }
  HRESULT getOpenCatalogClientGroupData(const CXString&, IPack**) override { return E_NOTIMPL; }
};
