#include "model/catalog/export_stream.h"

#include "base/values/value_objects.h"

CInterfacePtr<IDataStream> prepareExport(const CXString& path) {
  const auto file = newFileRef(path);
  bool exists = false;
  if (!file || FAILED(file->exists(&exists)) || (!exists && FAILED(file->create()))) return nullptr;
  const auto stream = openFileStream(path, StreamMode::kWrite);
  return stream && SUCCEEDED(stream->setSize(0)) ? stream : nullptr;
}
