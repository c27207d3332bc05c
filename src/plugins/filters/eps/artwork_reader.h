// Takes the drawing in an Illustrator file apart into operands and operators. Derived classes give these a meaning.
#pragma once

#include <array>
#include <map>
#include <variant>

#include "platform/gui/types.h"
#include "plugins/sdk/postscript/ps_data.h"

class ArtworkReader {
 public:
  explicit ArtworkReader(CPSData& reader) : reader_(reader) {}
  virtual ~ArtworkReader() = default;

  /// False for a file of another program, and when the drawing is damaged.
  bool run();

 protected:
  using Operand = std::variant<std::string, double>;
  using Numbers = std::vector<double>;

  struct Box {
    double left = 0;
    double bottom = 0;
    double right = 0;
    double top = 0;
  };

  /// Of text, which both uses of a drawing need.
  struct TextState {
    std::array<double, 6> matrix{1, 0, 0, 1, 0, 0};
    std::string font;
    double size = 9;
    double leading = 12;
    int alignment = 0;
  };

  virtual void execute(std::string_view name) = 0;
  virtual void boxChanged(const Box&) {}

  /// These take the last operand, and end the run when there is none of that type.
  double popNumber();
  std::string popString();
  /// The last `count` numbers, in the order in which they stand in the file.
  Numbers popNumbers(size_t count);
  const std::vector<Operand>& operands() const { return operands_; }
  void fail() { isOK_ = false; }

  /// Whether the operator sets only the matrix or the font of text, which it then has done.
  bool readTextState(std::string_view name);
  const TextState& textState() const { return text_; }
  /// Null for an unknown name or a gradient without colours.
  const gui::Color* gradientColor(const std::string& name) const;

  static gui::Color AIRGBColor(double red, double green, double blue);
  static gui::Color AICMYKColor(double cyan, double magenta, double yellow, double black);

 private:
  struct Gradient {
    std::string name;
    std::array<uint64_t, 3> sum{};
    uint64_t stops = 0;
  };

  bool isFromIllustrator();
  void readLine(std::string_view line);
  void readComment(std::string_view comment);
  void skipTo(std::string_view end);
  void readGradientLine(std::string_view line);
  void addGradientStop();
  /// Answers the operator when one comes next.
  std::string readToken(std::string_view& line);
  void push(Operand operand);

  CPSData& reader_;
  std::vector<Operand> operands_;
  bool isOK_ = true;
  bool isAfterSetup_ = false;
  bool isInTrailer_ = false;
  bool isInCropMarks_ = false;
  bool isInPageSetup_ = false;
  bool isInGradient_ = false;
  bool isAtEnd_ = false;
  Gradient gradient_;
  std::map<std::string, gui::Color> gradients_;
  TextState text_;
};
