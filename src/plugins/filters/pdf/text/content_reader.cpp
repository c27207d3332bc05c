#include "plugins/filters/pdf/text/content_reader.h"

#include "plugins/filters/pdf/text/annotations.h"
#include "plugins/filters/pdf/text/right_to_left.h"

ContentReader::ContentReader(TextReading& reading, const PdfValue& resources, const PageMatrix& toPage)
    : reading_(reading), resources_(reading.document.resolve(resources)) {
  state_.toPage = toPage;
  state_.font = reading.fonts.FindFont({});
}

const ContentReader::Operator ContentReader::kOperators[] = {
    {"q", [](ContentReader& reader) { reader.saveState(); }},
    {"Q", [](ContentReader& reader) { reader.restoreState(); }},
    {"cm", [](ContentReader& reader) { reader.state_.toPage = reader.matrix() * reader.state_.toPage; }},
    {"Do", [](ContentReader& reader) { reader.showObject(); }},
    {"BT",
     [](ContentReader& reader) {
       reader.inTextObject_ = true;
       reader.letters_ = reader.line_ = {};
     }},
    {"ET", [](ContentReader& reader) { reader.inTextObject_ = false; }},
    {"Tf", [](ContentReader& reader) { reader.setFont(); }},
    {"Tc", [](ContentReader& reader) { reader.state_.letterSpacing = reader.number(0); }},
    {"Tw", [](ContentReader& reader) { reader.state_.wordSpacing = reader.number(0); }},
    {"Tz", [](ContentReader& reader) { reader.state_.stretch = reader.number(0) / 100; }},
    {"TL", [](ContentReader& reader) { reader.state_.leading = reader.number(0); }},
    {"Tm", [](ContentReader& reader) { reader.letters_ = reader.line_ = reader.matrix(); }},
    {"Td", [](ContentReader& reader) { reader.moveLine(reader.number(1), reader.number(0)); }},
    {"TD",
     [](ContentReader& reader) {
       reader.state_.leading = -reader.number(0);
       reader.moveLine(reader.number(1), reader.number(0));
     }},
    {"T*", [](ContentReader& reader) { reader.moveLine(0, -reader.state_.leading); }},
    {"Tj", [](ContentReader& reader) { reader.ShowText(); }},
    {"TJ", [](ContentReader& reader) { reader.ShowText(); }},
    {"'",
     [](ContentReader& reader) {
       reader.moveLine(0, -reader.state_.leading);
       reader.ShowText();
     }},
    {"\"", [](ContentReader& reader) {
       reader.state_.wordSpacing = reader.number(2);
       reader.state_.letterSpacing = reader.number(1);
       reader.moveLine(0, -reader.state_.leading);
       reader.ShowText();
     }}};

void ContentReader::RunContent(ByteSpan content) {
  constexpr size_t kMostOperands = 999;
  PdfParser parser(content);
  uint64_t spent = 0;
  while (parser.skipBlanks() && !reading_.text.isFull()) {
    const size_t start = parser.position();
    auto value = parser.readValue();
    if (!reading_.document.spendWork(parser.work() - spent)) return;
    spent = parser.work();
    if (!value) {
      parser.skip(parser.position() == start ? 1 : 0);  // A delimiter that closes nothing.
    } else if (const std::string* name = value->keyword()) {
      const auto* found = std::ranges::find(kOperators, *name, &Operator::name);
      if (found != std::end(kOperators)) found->execute(*this);
      if (*name == "BI") skipInlineImage(parser);
      operands_.clear();
    } else if (operands_.size() < kMostOperands) {
      operands_.push_back(*std::move(value));
    }
  }
}

/// The picture's bytes may hold anything, so its end must stand alone.
void ContentReader::skipInlineImage(PdfParser& parser) {
  while (parser.skipBlanks() && !parser.consumeWord("ID")) {
    const size_t start = parser.position();
    if (!parser.readValue() && parser.position() == start) parser.skip(1);
  }
  parser.skipPast("EI");
}

const PdfValue& ContentReader::operand(size_t index) const {
  static const PdfValue kNull;
  return index < operands_.size() ? operands_[operands_.size() - 1 - index] : kNull;
}

double ContentReader::number(size_t index) const { return operand(index).number().value_or(0); }

void ContentReader::saveState() {
  constexpr size_t kMostSaved = 1000;
  if (saved_.size() < kMostSaved) saved_.push_back(state_);
}

void ContentReader::restoreState() {
  if (saved_.empty()) return;
  state_ = std::move(saved_.back());
  saved_.pop_back();
}

PdfValue ContentReader::resource(std::string_view category, const PdfValue& name) {
  if (!name.name() || !resources_.dictionary()) return {};
  const PdfValue found = reading_.document.resolve((*resources_.dictionary())[category]);
  const PdfDictionary* all = found.dictionary();
  return all && reading_.document.spendWork(all->end() - all->begin()) ? (*all)[*name.name()] : PdfValue();
}

void ContentReader::setFont() {
  state_.fontSize = number(0);
  const PdfValue& name = operand(1);
  if (!name.name()) return;
  const auto [found, isNew] = fonts_.try_emplace(*name.name());
  if (isNew) found->second = reading_.fonts.FindFont(resource("Font", name));
  state_.font = found->second;
}

void ContentReader::showObject() {
  const auto object = reading_.document.GoToObject(resource("XObject", operand(0)).reference());
  if (object && object->dictionary()["Subtype"].isName("Form")) showForm(*object);
}

void ContentReader::showForm(const PdfObject& form) {
  constexpr int32_t kDeepest = 10;
  if (depth_ >= kDeepest) return;
  const auto content = reading_.document.ReadStream(form);
  if (!content) return;
  const PdfDictionary& dictionary = form.dictionary();
  // Old forms use what their page names.
  ContentReader reader(reading_, dictionary.contains("Resources") ? dictionary["Resources"] : resources_);
  reader.state_ = state_;
  reader.state_.toPage = readMatrix(reading_.document, dictionary["Matrix"]) * state_.toPage;
  reader.depth_ = depth_ + 1;
  reader.RunContent(*content);
}

void ContentReader::ShowText() {
  if (!inTextObject_) return;
  const PdfValue& shown = operand(0);
  if (!shown.array()) return showPart(shown);
  for (const PdfValue& part : *shown.array()) showPart(part);
}

void ContentReader::showPart(const PdfValue& part) {
  constexpr double kPerLetterSize = 1000;
  if (part.string()) show(*part.string());
  if (const auto back = part.number()) moveAlong(-*back / kPerLetterSize * state_.fontSize * state_.stretch);
}

void ContentReader::show(std::string_view codes) {
  const FontText shown = state_.font->ConvertText(codes);
  // With such a spacing, some programs draw Arabic from right to left, so that each letter has a place of its own.
  if (state_.letterSpacing < 0 && shown.codes > 1 && pdf_text::hasRightToLeft(shown.text)) {
    const size_t length = std::max<size_t>(codes.size() / shown.codes, 1);
    for (size_t i = 0; i < codes.size(); i += length) show(codes.substr(i, length));
    return;
  }
  const double size = state_.fontSize;
  const PageMatrix start = PageMatrix{size, 0, 0, size} * letters_ * state_.toPage;
  moveAlong(state_.stretch *
            (shown.width * size + shown.codes * state_.letterSpacing + shown.blanks * state_.wordSpacing));
  // Letters that move closer together do not end before the next one begins.
  const double reach = std::max(-state_.letterSpacing * state_.stretch, 0.0);
  reading_.text.add({shown.text, start, (PageMatrix::shift(reach, 0) * letters_ * state_.toPage).origin()});
}
