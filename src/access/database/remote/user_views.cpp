#include "access/database/remote/user_views.h"

#include "base/error/error.h"

UserView::~UserView() {
  const ErrorSilencer theCatalogMayBeClosed;
  if (categories) categories->close();
  if (categoryChecks) categoryChecks->close();
}
