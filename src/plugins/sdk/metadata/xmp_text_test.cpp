/*
 * Checks that a listed property is blanked both as an attribute and as an element, while the rest
 * of the packet keeps its place.
 */
#include "plugins/sdk/metadata/xmp_text.h"

#include <gtest/gtest.h>

namespace metadata {
namespace {

TEST(XmpText, PropertiesGiveWayToBlanks) {
  const std::string start =
      "<rdf:RDF><rdf:Description rdf:about='' xmlns:ps='http://photo/' xmlns:d=\"http://core/\" "
      "xmlns:o='http://other/'";
  // `o:Credit` has a listed name but another schema, and `d:subject` a listed schema but another
  // name, so both must stay.
  const auto packet = [&](const std::string& attribute, const std::string& element) {
    return start + attribute + " o:Credit='c'><d:subject>sea</d:subject>" + element +
           "<o:rights>r</o:rights></rdf:Description></rdf:RDF>";
  };
  const std::string credit = " ps:Credit=\"A > B\"";
  const std::string rights = "<d:rights><rdf:Alt><rdf:li>Free</rdf:li></rdf:Alt></d:rights>";
  const XmpProperty unwanted[] = {{"http://photo/", "Credit"}, {"http://core/", "rights"}};
  EXPECT_EQ(withBlankProperties(packet(credit, rights), unwanted),
            packet(std::string(credit.size(), ' '), std::string(rights.size(), ' ')));
}

}  // namespace
}  // namespace metadata
