#pragma once

class CXString;
struct IConnectionManager;
struct IOptions;

namespace assets {

/// Asks, on the main thread, for a server's address and for those of the two further texts that are not null. The
/// options remember the address. False when the user cancels or there is nobody to ask.
bool askForRemoteAddress(IOptions* options, IConnectionManager* connections, CXString* address, CXString* firstText,
                         CXString* secondText);

}  // namespace assets
