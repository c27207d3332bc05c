#include "addins/page_sentry/common/plug_in.h"

namespace {

page_host::IHost* theHost = nullptr;

}  // namespace

page_host::IHost& hostOfModule() { return *theHost; }

void PageSentryPlugIn::Load(page_host::IHost* host) { theHost = host; }
