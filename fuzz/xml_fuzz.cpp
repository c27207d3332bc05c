// Feeds the XML readers. Whatever they accept, the writers must turn into text that is accepted again.
#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "base/xml/pack_xml.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_reader.h"
#include "base/xml/xml_writer.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/test_runtime.h"

namespace {

// Aborting turns a broken rule into a crash, which the fuzzer records with its input. Unlike
// assert, it also works when NDEBUG is defined.
void require(bool condition) {
  if (!condition) std::abort();
}

// Takes a document that the reader has accepted, and demands that it can be beautified, written as
// UTF-8 and read again. The two trees are not compared.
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

// Joins the default option files, one document with entities, namespaces, a comment and CDATA, and
// a pack of one item for each listed value type.
Inputs makeSeeds() {
  Inputs seeds = defaultOptionFiles();
  seeds.push_back(inputOf(R"(<?xml version="1.0" encoding="ISO-8859-1"?><!DOCTYPE a [<!ENTITY e "text">]><?target data?>
<a xmlns="urn:a" xmlns:b="urn:b" b:c="&#x20AC;&lt;"><!-- comment --><b:d>&e;<![CDATA[<>]]></b:d> text <e/></a>)"));

  for (const FourCC type :
       {pack_type::kText, pack_type::kUnicode, pack_type::kLong, pack_type::kInt64, pack_type::kShort, pack_type::kByte,
        pack_type::kBool, pack_type::kFixed, pack_type::kGuid, pack_type::kDouble}) {
    Pack record = Pack::record();
    const auto stream = newMemoryStream();
    // The same sixteen bytes serve all types, though a GUID fills them and a double needs only
    // eight. A type whose XML form cannot be written adds no seed.
    record.put("Item"_fcc, type, bytesOf(std::string_view("sixteen bytes...")));
    if (xmlPackToXMLDataStream(record.get(), XMLEncoding::kUTF8, false, stream)) {
      seeds.push_back(streams::readRange(stream, 0, streams::size(stream).value()).value());
    }
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorSilencer silent;
  xmlIsXMLBuffer(data, size);

  Pack pack;
  // Each input is tried as a pack and, independently, as a document, so a failure here doesn't end
  // the run.
  if (xmlBufferToPack(data, size, pack.out())) rewritePack(pack);

  CInterfacePtr<IDOMDocument> document;
  if (xmlBufferToDocument(data, size, document.out())) {
    // Runs before rewriteDocument, which beautifies the tree, so the conversion sees the nodes as
    // they were parsed. Its result is ignored, because a valid document need not describe a pack.
    xmlNodeToPack(document, pack.out());
    rewriteDocument(document);
  }
  return 0;
}
