// Which configuration file this process uses, as its product information decides.
#pragma once

#include "base/xml/xml_files.h"
#include "base/xml/xml_nodes.h"

namespace config {

struct Role {
  const char16_t* fileName;
  const char16_t* namespaceURI;
  /// Where the file is looked for first, and written.
  ConfigFolder folder;
};

inline constexpr Role kClient{u"client.xml", u"http://www.orvid.example/ns/ClientConfig/1.0", ConfigFolder::kUser};
inline constexpr Role kServer{u"server.xml", u"http://www.orvid.example/ns/ServerConfig/1.0", ConfigFolder::kCommon};

const Role& currentRole();

/// The root element of the role's file, which keeps its document alive; empty when that cannot be read.
CInterfacePtr<IDOMElement> readRootElement(const Role& role);

}  // namespace config
