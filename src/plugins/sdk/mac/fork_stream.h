// A file's resource fork, open for writing. Changes are gathered in memory and reach the side file whole, when the
// stream is flushed or released. One thread uses a stream at a time.
#pragma once

#include <span>
#include <string>

#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

namespace mac_data {

/// `content` is what the fork of the file at `path` holds now.
CInterfacePtr<IDataStream> newForkStream(const std::string& path, std::span<const uint8_t> content);

}  // namespace mac_data
