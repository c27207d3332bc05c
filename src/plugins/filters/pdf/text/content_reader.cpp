#include "plugins/filters/pdf/text/content_reader.h"

#include <cmath>

bool ContentReader::RunContent(ByteSpan content) {
  constexpr size_t kMostOperands = 999;
  PdfParser parser(content);
  operands_.clear();
  uint64_t spent = 0;
  while (parser.skipBlanks() && !text_.isFull()) {
    const size_t start = parser.position();
    auto value = parser.readValue();
    if (!document_.spendWork(parser.work() - spent)) return false;
    spent = parser.work();
    if (!value) {
      parser.skip(parser.position() == start ? 1 : 0);  // A delimiter that closes nothing.
    } else if (const std::string* name = value->keyword()) {
      if (!ExecuteOperator(*name, parser)) return false;
      operands_.clear();
    } else if (operands_.size() == kMostOperands) {
      return false;
    } else {
      operands_.push_back(*std::move(value));
    }
  }
  return true;
}

bool ContentReader::ExecuteOperator(std::string_view name, PdfParser& parser) {
  if (name == "BI") return skipInlineImage(parser);
  if (name == "Tf") return setFont();
  if (name == "BT") {
    matrix_ = {};
    return !std::exchange(inTextObject_, true);
  }
  if (name == "ET") inTextObject_ = false;
  return !inTextObject_ || executeInText(name);
}

bool ContentReader::executeInText(std::string_view name) {
  std::array<double, 2> numbers;
  if (name == "Tj" || name == "TJ") return ShowText();
  if (name == "Tm") return setMatrix();
  if (name == "T*") {
    NewLine();
  } else if (name == "Td" || name == "TD") {
    NewLine();
    if (!takeNumbers(numbers)) return false;
    matrix_.f += numbers[1];
  } else if (name == "'" || name == "\"") {
    NewLine();
    return ShowText();
  }
  return true;
}

/// The picture's bytes may hold anything, so its end must stand alone.
bool ContentReader::skipInlineImage(PdfParser& parser) {
  while (parser.skipBlanks() && !parser.consumeWord("ID")) {
    const size_t start = parser.position();
    if (!parser.readValue() && parser.position() == start) parser.skip(1);
  }
  return parser.skipPast("EI");
}

bool ContentReader::takeNumbers(std::span<double> numbers) const {
  if (operands_.size() < numbers.size()) return false;
  const auto first = operands_.end() - static_cast<ptrdiff_t>(numbers.size());
  for (size_t i = 0; i < numbers.size(); ++i) {
    const auto number = first[static_cast<ptrdiff_t>(i)].number();
    if (!number) return false;
    numbers[i] = *number;
  }
  return true;
}

bool ContentReader::setFont() {
  std::array<double, 1> size;
  if (operands_.size() < 2 || !takeNumbers(size)) return false;
  const std::string* name = operands_[operands_.size() - 2].name();
  if (!name) return false;
  font_ = fonts_.FindFont(*name);
  fontSize_ = size[0];
  return true;
}

bool ContentReader::setMatrix() {
  constexpr double kLineDistance = 9.99;
  std::array<double, 6> numbers;
  if (!takeNumbers(numbers)) return false;
  const double before = matrix_.f;
  matrix_ = {numbers[0], numbers[1], numbers[2], numbers[3], numbers[5]};
  if (std::abs(before - matrix_.f) > kLineDistance) NewLine();
  return true;
}

bool ContentReader::ShowText() {
  return std::ranges::all_of(operands_, [this](const PdfValue& each) { return show(each); });
}

bool ContentReader::show(const PdfValue& operand) {
  constexpr double kWordSpace = -75;
  if (const PdfArray* parts = operand.array()) {
    for (const PdfValue& part : *parts) {
      if (part.number().value_or(0) < kWordSpace) add(u" ");
      if (part.string() && !show(part)) return false;
    }
    return true;
  }
  if (!operand.string() || operand.string()->empty()) return true;
  const auto text = font_->ConvertText(document_, *operand.string());
  if (text) add(*text);
  return text.has_value();
}

void ContentReader::add(std::u16string_view text) {
  constexpr double kLargestSize = 1e9;
  const double scale = (std::abs(matrix_.a) + std::abs(matrix_.b) + std::abs(matrix_.c) + std::abs(matrix_.d)) / 2;
  text_.add(static_cast<int32_t>(std::clamp(scale * fontSize_ + 0.5, -kLargestSize, kLargestSize)), text);
}
