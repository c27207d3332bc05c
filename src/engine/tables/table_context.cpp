#include "engine/tables/table_context.h"

#include "base/error/error.h"
#include "interfaces/values/file_ref.h"

CXString TableContext::fileName() const {
  const ErrorSilencer onlyForAMessage;
  CInterfacePtr<IFileRef> file;
  CXString text;
  return SUCCEEDED(physicalFile->getFileRef(file.out())) && SUCCEEDED(file->getFileName(&text)) ? text : u"???";
}
