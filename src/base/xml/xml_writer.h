// Writes DOM trees as XML text, behind a declaration. No state.
//
// Lines break with CR, empty elements get an end tag, and the writer chooses the namespace prefixes: "ns", "ns1" ...
#pragma once

#include "base/xml/xml_output.h"

struct IDOMNode;

/// Writes at the stream's position and flushes. False when any of that failed.
bool xmlNodeToStream(IDOMNode* node, XMLEncoding encoding, IDataStream* stream);

/// The handle belongs to the caller.
bool xmlNodeToNewHdl(IDOMNode* node, XMLEncoding encoding, Handle* text);
