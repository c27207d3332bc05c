// Packs as XML, through a DOM tree or straight to and from text. No state.
//
//   <ns:record xmlns:ns="..."><ns:int32 ns:key="Size">5 7</ns:int32><ns:list ns:key="Kids"></ns:list></ns:record>
//
// Packs handed out belong to the caller and are set only on success. A pack with a type that has no element name, and
// XML that describes no pack, give false and no error. In strings, LF comes back as CR.
#pragma once

#include "base/xml/xml_output.h"

struct IDOMDocument;
struct IDOMNode;

/// Builds the elements in `document` without inserting them.
bool xmlPackToNode(ConstHandle pack, IDOMDocument* document, IDOMNode** node);
/// Reads an element, or the root of a document.
bool xmlNodeToPack(IDOMNode* node, Handle* pack);

/// Replaces what the stream holds.
bool xmlPackToXMLDataStream(ConstHandle pack, XMLEncoding encoding, bool indent, IDataStream* stream);

/// The root must be a record or a list. An item of a record that has no valid key is passed over.
bool xmlDataStreamToPack(IDataStream* stream, Handle* pack);
bool xmlBufferToPack(const void* bytes, size_t size, Handle* pack);
