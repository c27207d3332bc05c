/*
 * Turns the lines of an Illustrator drawing into operands and operators, and hands the operators
 * to the derived class through execute(). run() checks the creator, rewinds and feeds lines to
 * readLine(), where comments switch sections on and off, gradient definitions go to a parser of
 * their own, and other lines are split by readToken(). Operands collect on a stack that the pop
 * methods empty from its end. A failed read or pop clears isOK_, and the loops stop on that flag.
 */
#include "plugins/filters/eps/artwork_reader.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/pixels/color_conversion.h"

namespace {

// Cuts off rather than rounds: 0.5 becomes 127. The clamp comes first, because casting a double
// that does not fit is undefined.
uint8_t toLevel(double fraction) { return static_cast<uint8_t>(std::clamp(fraction, 0.0, 1.0) * 255); }

bool takeSuffix(std::string_view& line, std::string_view suffix) {
  if (!line.ends_with(suffix)) return false;
  line.remove_suffix(suffix.size());
  return true;
}

}  // namespace

gui::Color ArtworkReader::AIRGBColor(double red, double green, double blue) {
  return {toLevel(red), toLevel(green), toLevel(blue)};
}

gui::Color ArtworkReader::AICMYKColor(double cyan, double magenta, double yellow, double black) {
  const uint8_t inks[] = {toLevel(cyan), toLevel(magenta), toLevel(yellow), toLevel(black)};
  uint8_t rgb[3]{};
  colorConvertPixelToRGB(ColorPixelType::kCmyk, inks, rgb);
  return {rgb[0], rgb[1], rgb[2]};
}

bool ArtworkReader::isFromIllustrator() {
  std::string text;
  if (!reader_.PSRewind()) return false;
  while (reader_.PSGetLine(&text) && text.starts_with('%')) {
    std::string_view line = text;
    if (!PSMatchPrefix(line, "%%Creator:")) continue;
    PSSkipBlanks(line);
    return line.starts_with("Adobe Illustrator") || line.starts_with("CHL_AI7Export");
  }
  return false;
}

// The section flags are not reset here, so an object is good for one run. A file without an end
// comment still counts as read.
bool ArtworkReader::run() {
  if (!isFromIllustrator() || !reader_.PSRewind()) return false;
  std::string line;
  while (isOK_ && !isAtEnd_ && reader_.PSGetLine(&line)) readLine(line);
  return isOK_;
}

void ArtworkReader::readLine(std::string_view line) {
  PSSkipBlanks(line);
  // Comments are read in any state, since they are what ends a section. The match takes one
  // percent sign away, so "%%EndSetup" arrives as "%EndSetup".
  if (PSMatchPrefix(line, "%")) return readComment(line);
  if (isInGradient_) return readGradientLine(line);
  if (!isAfterSetup_ || isInTrailer_ || isInCropMarks_ || isInPageSetup_) return;
  while (isOK_ && !line.empty()) {
    if (const std::string name = readToken(line); !name.empty()) {
      execute(name);
      operands_.clear();
    }
    PSSkipBlanks(line);
  }
}

void ArtworkReader::readComment(std::string_view comment) {
  constexpr std::pair<std::string_view, std::string_view> kSkipped[] = {
      {"%BeginEncoding:", "%%EndEncoding"}, {"%BeginPattern:", "%%EndPattern"}, {"%BeginProcSet:", "%%EndProcSet"}};
  // The starts have lost one percent sign in readLine(), but skipTo() sees raw lines, so the ends
  // are written with both.
  for (const auto& [start, end] : kSkipped) {
    if (comment.starts_with(start)) return skipTo(end);
  }
  struct Switch {
    std::string_view start;
    bool ArtworkReader::*flag;
    bool value;
  };
  constexpr Switch kSwitches[] = {
      {"%EndSetup", &ArtworkReader::isAfterSetup_, true},
      {"%EndSetup", &ArtworkReader::isInGradient_, false},
      {"AI3_BeginCrops", &ArtworkReader::isInCropMarks_, true},
      {"AI3_EndCrops", &ArtworkReader::isInCropMarks_, false},
      {"%PageTrailer", &ArtworkReader::isInTrailer_, true},
      {"%Trailer", &ArtworkReader::isInTrailer_, true},
      {"%EOF", &ArtworkReader::isAtEnd_, true},
      {"AI5_BeginGradient", &ArtworkReader::isInGradient_, true},
      {"AI5_EndGradient", &ArtworkReader::isInGradient_, false},
      {"%BeginPageSetup", &ArtworkReader::isInPageSetup_, true},
      {"%EndPageSetup", &ArtworkReader::isInPageSetup_, false},
  };
  // There is no break after a match: "%EndSetup" has two entries, and both have to take effect.
  for (const Switch& each : kSwitches) {
    if (comment.starts_with(each.start)) this->*each.flag = each.value;
  }
  if (!PSMatchPrefix(comment, "%BoundingBox:")) return;
  Box box;
  for (double* side : {&box.left, &box.bottom, &box.right, &box.top}) *side = PSGetReal(comment);
  boxChanged(box);
}

void ArtworkReader::skipTo(std::string_view end) {
  std::string line;
  do {
    if (!reader_.PSGetLine(&line)) return fail();
  } while (!line.starts_with(end));
}

void ArtworkReader::readGradientLine(std::string_view line) {
  while (line.ends_with(' ')) line.remove_suffix(1);
  const bool isStop = takeSuffix(line, "%_Bs") || takeSuffix(line, "%_BS");
  const bool isStart = !isStop && takeSuffix(line, "Bd");
  if (!isStop && !isStart) {
    if (line.ends_with("BD") && gradient_.stops > 0) {
      // The gradient is reduced to the mean of its stops: reds of 255 and 0 give 127. Without
      // stops there is no entry, and no division by zero.
      const auto average = [&](size_t i) { return static_cast<uint8_t>(gradient_.sum[i] / gradient_.stops); };
      gradients_[gradient_.name] = {average(0), average(1), average(2)};
    }
    return;
  }
  for (PSSkipBlanks(line); isOK_ && !line.empty(); PSSkipBlanks(line)) readToken(line);
  if (isStop) {
    addGradientStop();
  } else {
    popNumbers(2);
    gradient_ = {.name = popString()};
  }
  operands_.clear();
}

// Reads a stop from its end. In "0.1 0.2 0.3 0.4 1 50 100" the last two numbers are dropped, 1
// means inks, and four values remain for the colour. The custom kinds have a name and one or two
// more numbers between the values and the kind.
void ArtworkReader::addGradientStop() {
  enum Kind { kGrey, kInks, kRGB, kCustomInks, kCustomRGB };
  popNumbers(2);
  // Clamped to just outside the valid kinds, so that a huge number can be cast and still fails.
  const auto kind = static_cast<int>(std::clamp(popNumber(), -1.0, 5.0));
  if (kind < kGrey || kind > kCustomRGB) return fail();
  if (kind == kCustomInks) popNumber();
  if (kind == kCustomRGB) popNumbers(2);
  if (kind >= kCustomInks) popString();
  const Numbers values = popNumbers(kind == kGrey ? 1 : kind == kInks || kind == kCustomInks ? 4 : 3);
  if (!isOK_) return;
  const gui::Color color = kind == kGrey        ? AIRGBColor(values[0], values[0], values[0])
                           : values.size() == 4 ? AICMYKColor(values[0], values[1], values[2], values[3])
                                                : AIRGBColor(values[0], values[1], values[2]);
  gradient_.sum[0] += color.red;
  gradient_.sum[1] += color.green;
  gradient_.sum[2] += color.blue;
  ++gradient_.stops;
}

std::string ArtworkReader::readToken(std::string_view& line) {
  constexpr size_t kLongestOperator = 2;
  const char first = line.front();
  if (first == '[' || first == ']') {
    // The numbers of an array are operands of their own.
    line.remove_prefix(1);
  } else if (first == '/') {
    line.remove_prefix(1);
    push(PSGetWord(line));
  } else if (first == '(') {
    push(PSGetString(line));
  } else if ((first >= '0' && first <= '9') || first == '+' || first == '-' || first == '.') {
    const size_t before = line.size();
    push(PSGetReal(line));
    // PSGetReal() took nothing, and without a failure here the loops over the line would meet the
    // same character again.
    if (line.size() == before) fail();
  } else {
    std::string name = PSGetWord(line);
    if (name.size() <= kLongestOperator) return name;
    fail();
  }
  return {};
}

void ArtworkReader::push(Operand operand) {
  constexpr size_t kMostOperands = 19;
  if (operands_.size() == kMostOperands) return fail();
  operands_.push_back(std::move(operand));
}

// Gives 0 on failure and still removes an operand of the wrong type, so an operator can finish;
// the run stops before the next token.
double ArtworkReader::popNumber() {
  const auto* number = operands_.empty() ? nullptr : std::get_if<double>(&operands_.back());
  const double value = number ? *number : 0;
  if (!number) fail();
  if (!operands_.empty()) operands_.pop_back();
  return value;
}

std::string ArtworkReader::popString() {
  auto* text = operands_.empty() ? nullptr : std::get_if<std::string>(&operands_.back());
  std::string value = text ? std::move(*text) : std::string();
  if (!text) fail();
  if (!operands_.empty()) operands_.pop_back();
  return value;
}

// Filled from the back: with 1 2 3 on the stack, two numbers are {2, 3}.
ArtworkReader::Numbers ArtworkReader::popNumbers(size_t count) {
  Numbers numbers(count);
  for (size_t i = count; i-- > 0;) numbers[i] = popNumber();
  return numbers;
}

const gui::Color* ArtworkReader::gradientColor(const std::string& name) const {
  const auto found = gradients_.find(name);
  return found == gradients_.end() ? nullptr : &found->second;
}

bool ArtworkReader::readTextState(std::string_view name) {
  const auto setFont = [&] {
    text_.font = popString();
    // Encoded fonts have an underscore before their name.
    if (!text_.font.empty()) text_.font.erase(0, 1);
  };
  if (name == "Tp") {
    // Some writers put the type of the text before the matrix, and others behind it.
    Numbers values = popNumbers(7);
    // Compares the two products of the determinant. For 1 0 0 1 50 60 0 they are 1 and 0, so the
    // matrix starts at the first number. For 0 1 0 0 1 50 60 both are 0, and the copy starts at
    // the second.
    const bool isTypeLast = values[0] * values[3] != values[1] * values[2];
    std::copy_n(values.begin() + (isTypeLast ? 0 : 1), text_.matrix.size(), text_.matrix.begin());
  } else if (name == "Tm" || name == "a" || name == "e" || name == "o" || name == "r") {
    std::ranges::copy(popNumbers(text_.matrix.size()), text_.matrix.begin());
  } else if (name == "z") {
    // For "/_Helvetica 12 14 0 1 z" the size is 12, the leading 14 and the alignment 1. The font
    // lies under the numbers and has to be taken after them.
    const Numbers values = popNumbers(4);
    text_.size = values[0];
    text_.leading = values[1];
    text_.alignment = static_cast<int>(std::lround(std::clamp(values[3], 0.0, 9.0)));
    setFont();
  } else if (name == "Tf") {
    if (operands_.size() > 2) popNumbers(2);
    text_.size = popNumber();
    setFont();
  } else if (name == "Tl") {
    text_.leading = popNumbers(2)[0];
  } else if (name == "Ta") {
    text_.alignment = static_cast<int>(std::lround(std::clamp(popNumber(), 0.0, 9.0)));
    if (text_.alignment == 3 || text_.alignment == 4) text_.alignment += 2;
  } else {
    return false;
  }
  return true;
}
