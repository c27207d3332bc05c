// Feeds the XML readers. Whatever they accept, the writers must turn into text that is accepted again.
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/value_objects.h"
#include "base/xml/pack_xml.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"
#include "tests/support/test_runtime.h"

namespace {

void require(bool condition) {
  if (!condition) std::abort();
}

void rewriteDocument(IDOMDocument* document) {
  const auto stream = newMemoryStream();
  CInterfacePtr<IDOMDocument> again;
  require(xmlBeautifyNode(document) && xmlNodeToStream(document, XMLEncoding::kUTF8, stream));
  require(xmlStreamToDocument(stream, again.out()));
}

void rewritePack(const Pack& pack) {
  const auto stream = newMemoryStream();
  Pack again;
  // Bytes may look like a pack that has no XML form.
  if (xmlPackToXMLDataStream(pack.get(), XMLEncoding::kUTF16, true, stream)) {
    require(xmlDataStreamToPack(stream, again.out()));
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silent;
  xmlIsXMLBuffer(data, size);

  Pack pack;
  if (xmlBufferToPack(data, size, pack.out())) rewritePack(pack);

  CInterfacePtr<IDOMDocument> document;
  if (xmlBufferToDocument(data, size, document.out())) {
    xmlNodeToPack(document, pack.out());
    rewriteDocument(document);
  }
  return 0;
}
