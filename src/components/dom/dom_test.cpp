/*
 * Exercises the DOM through its public interfaces: moving and refusing nodes, finding attributes
 * and elements, joining text. Most tests parse a short text, change the tree and compare its
 * serialized form, which shows order and links at once. Empty elements come out as a pair of tags
 * there.
 */
#include <gmock/gmock.h>

#include "tests/support/printers.h"
#include "tests/support/xml_text.h"

namespace {

CInterfacePtr<IDOMDocument> ownerOf(IDOMNode* node) {
  CInterfacePtr<IDOMDocument> document;
  node->ownerDocument(document.out());
  return document;
}

TEST(Dom, MovesReplacesAndRemovesChildren) {
  const auto root = parseXmlRoot("<r><a/><b/><c/></r>");  // the only reference to its document
  const auto children = xml::childElements(root);
  // These plain pointers stay valid through `children`, which holds the references.
  IDOMElement *a = children[0], *b = children[1], *c = children[2];

  EXPECT_EQ(root->insertBefore(c, a), S_OK);
  // The new child comes first in the call. The order goes from a, b, c to c, a, b and then to c,
  // b, with `b` being the direct neighbour of the node it replaces.
  EXPECT_EQ(root->replaceChild(b, a), S_OK);
  EXPECT_EQ(xmlTextOf(root), "<r><c></c><b></b></r>");

  CInterfacePtr<IDOMDocumentFragment> fragment;
  ownerOf(root)->createDocumentFragment(fragment.out());
  fragment->appendChild(a);
  fragment->appendChild(b);
  // Inserting a fragment moves its children and leaves it empty, as the last check confirms.
  EXPECT_EQ(root->insertBefore(fragment, c), S_OK);
  EXPECT_EQ(root->removeChild(c), S_OK);
  EXPECT_EQ(xmlTextOf(root), "<r><a></a><b></b></r>");
  EXPECT_FALSE(xml::firstChild(fragment));
}

TEST(Dom, RefusesChangesThatWouldBreakTheTree) {
  const auto root = parseXmlRoot("<r><a><b/></a></r>");
  const auto a = xml::childElements(root)[0];
  const auto b = xml::childElements(a)[0];
  // A node can go neither below its own descendant nor, in the next line, below itself.
  EXPECT_EQ(b->appendChild(root), E_FAIL);
  EXPECT_EQ(b->appendChild(b), E_FAIL);
  EXPECT_EQ(root->appendChild(nullptr), E_FAIL);
  EXPECT_EQ(root->appendChild(parseXmlRoot("<foreign/>")), E_FAIL);
  EXPECT_EQ(root->insertBefore(a, a), E_FAIL);
  // `b` is a child of `a`, not of `root`, so it marks no position there.
  EXPECT_EQ(root->insertBefore(a, b), E_FAIL);
  EXPECT_EQ(root->removeChild(b), E_FAIL);
  EXPECT_EQ(a->replaceChild(root, b), E_FAIL);
  // The refused calls must have left the tree as it was, with nothing detached halfway.
  EXPECT_EQ(xmlTextOf(root), "<r><a><b></b></a></r>");
}

TEST(Dom, HasADocumentElementOnlyWhenNamedLikeItsType) {
  CInterfacePtr<IDOMElement> root;
  EXPECT_EQ(parseXml("<r/>")->documentElement(root.out()), E_FAIL);
  // The comparison with the type's name is case-sensitive.
  EXPECT_EQ(parseXml("<!DOCTYPE R><r/>")->documentElement(root.out()), E_FAIL);
  const auto document = parseXml("<!DOCTYPE r><r/>");
  ASSERT_EQ(document->documentElement(root.out()), S_OK);
  document->removeChild(root);
  EXPECT_EQ(document->documentElement(root.out()), E_FAIL);
}

TEST(Dom, FindsAttributesByNameAndByNamespace) {
  const auto element = parseXmlRoot("<r xmlns:p='urn:p' a='1' p:a='2' z='3'/>");
  element->setAttribute(u"a", u"one");
  // Namespace and local name identify the attribute, so `q#a` replaces `p:a` in its place and
  // brings its own prefix. The plain `a` is not affected.
  element->setAttributeNS(u"urn:p", u"q#a", u"two");
  EXPECT_EQ(xmlTextOf(element), R"(<r a="one" xmlns:q="urn:p" q:a="two" z="3"></r>)");

  // Starts as true to show that the failing query still writes its answer.
  bool present = true;
  EXPECT_EQ(element->removeAttributeNS(u"urn:p", u"a"), S_OK);
  EXPECT_EQ(element->hasAttributeNS(u"urn:p", u"a", &present), E_FAIL);
  EXPECT_FALSE(present);
  CXString value;
  EXPECT_EQ(element->getAttribute(u"A", &value), E_FAIL);
}

TEST(Dom, CopiesSearchesAndJoinsText) {
  const auto root = parseXmlRoot("<r>x</r>");
  const auto document = ownerOf(root);
  xml::insertText(root, u"y");
  CInterfacePtr<IDOMNode> copy;
  document->importNode(parseXmlRoot("<a><a id='7'>t</a></a>"), true, copy.out());
  root->appendChild(copy);
  root->normalize();
  EXPECT_EQ(xml::valueOf(xml::firstChild(root)), u"xy");
  EXPECT_EQ(xmlTextOf(root), R"(<r>xy<a><a id="7">t</a></a></r>)");

  CInterfacePtr<IDOMNodeList> found;
  int32_t count = 0;
  document->getElementsByTagName(u"a", found.out());
  found->length(&count);
  // Both the outer and the nested `a` count.
  EXPECT_EQ(count, 2);
  CInterfacePtr<IDOMElement> inner;
  document->getElementById(u"7", inner.out());
  EXPECT_EQ(xml::textOf(inner), u"t");
}

TEST(Dom, ADocumentHasABoundedNumberOfNodes) {
  std::string text = "<r>";
  // The text is well formed, so it is the number of nodes that makes the parser give up.
  for (int i = 0; i < 1'000'001; ++i) text += "<a/>";
  text += "</r>";
  CInterfacePtr<IDOMDocument> document;
  EXPECT_FALSE(xmlBufferToDocument(text.data(), text.size(), document.out()));
}

}  // namespace
