// XML documents from and to text, for tests.
#pragma once

#include <string>

#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"

/// Empty when the text is refused.
inline CInterfacePtr<IDOMDocument> parseXml(std::string_view text) {
  CInterfacePtr<IDOMDocument> document;
  xmlBufferToDocument(text.data(), text.size(), document.out());
  return document;
}

inline CInterfacePtr<IDOMElement> parseXmlRoot(std::string_view text) {
  return xml::childElements(parseXml(text)).at(0);
}

/// What the writer makes of a node, without the declaration.
inline std::string xmlTextOf(IDOMNode* node) {
  OwnedHandle bytes;
  if (!xmlNodeToNewHdl(node, XMLEncoding::kUTF8, bytes.out())) return "(not written)";
  const std::string text(bytes.data(), bytes.data() + bytes.size());
  return text.substr(text.find('\r') + 1);
}
