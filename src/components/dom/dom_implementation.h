// Makes DOM documents and document types. It has no state, so any number of threads may share one.
#pragma once

#include "interfaces/dom/dom.h"
#include "platform/com/com_object.h"

class CDOMImplementation final : public ComObject<IDOMImplementation> {
 public:
  HRESULT hasFeature(const CXString& feature, const CXString& version, bool* result) override;
  HRESULT createDocumentType(const CXString& name, const CXString& publicId, const CXString& systemId,
                             IDOMDocumentType** type) override;
  HRESULT createDocument(IDOMDocumentType* type, IDOMDocument** document) override;
};
