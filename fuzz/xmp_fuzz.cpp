// XMP packets as they come out of pictures.
#include "fuzz/fuzz_target.h"
#include "plugins/filters/xmp/xmp_document.h"

Inputs makeSeeds() {
  const std::string start = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
    xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about=""
    xmlns:p="http://ns.adobe.com/photoshop/1.0/" p:City="Kiel"><p:Source>Archive</p:Source>)";
  const std::string end = "</rdf:Description></rdf:RDF></x:xmpmeta>";
  // The tags pair their quotes from another one on than the text before them.
  const std::string strayQuote = R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
    xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">don't<rdf:Description/'a b'></rdf:RDF></x:xmpmeta>)";
  return {inputOf(start + end), inputOf(start + "<p:Source>Again</p:Source><!-- > --><p:City/>" + end),
          inputOf(strayQuote)};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  parseXmp({data, size});
  return 0;
}
