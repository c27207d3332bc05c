// Lets the user change what plug-ins keep in the default asset handling set.
#pragma once

class CPictaraSession;

/// Asks for one of the plug-ins that have settings, and shows them. Main thread only.
void editPlugInSettings(CPictaraSession& session);
