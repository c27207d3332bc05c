// What the annotations of a page show on it, such as the values of a form that was filled in.
#pragma once

#include "base/text/cxstring.h"
#include "plugins/filters/pdf/document/pdf_doc.h"
#include "plugins/filters/pdf/text/page_matrix.h"

struct Appearance {
  PdfObject form;
  /// What comes behind the form's own matrix.
  PageMatrix toPage;
};

/// Without those of hidden annotations.
std::vector<Appearance> readAppearances(CPDFDoc& document, const PdfDictionary& page);

/// The value of a form's field that is left to readers to draw, as programs do that fill in forms.
struct UndrawnValue {
  CXString text;
  CPDFRect box;
};

/// Without hidden ones and passwords.
std::vector<UndrawnValue> readUndrawnValues(CPDFDoc& document, const PdfDictionary& page);

/// The identity unless there is one.
PageMatrix readMatrix(CPDFDoc& document, const PdfValue& value);
