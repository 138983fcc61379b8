#pragma once
#include "engine/ui/RectTransform.h"

// Small things for games and their editors.
namespace Kestrum::GamePlay {

enum class PointerMode : int32_t { Mouse, Touch };
RT_ENUM(PointerMode, Mouse, Touch)
enum class MouseTriggerType : int32_t { Down, Up, Click, Press };
RT_ENUM(MouseTriggerType, Down, Up, Click, Press)
enum class MouseMoveType : int32_t { All, Wait, Move };
RT_ENUM(MouseMoveType, All, Wait, Move)
enum class MouseType : int32_t { Left, Right, Middle };
RT_ENUM(MouseType, Left, Right, Middle)
enum class TouchTriggerType : int32_t { Began, Touch, Ended };
RT_ENUM(TouchTriggerType, Began, Touch, Ended)
enum class TouchMoveType : int32_t { All, Wait, Move };
RT_ENUM(TouchMoveType, All, Wait, Move)
enum class RunningMode : int32_t { None, RealTime, Precomputation, Mixed };
RT_ENUM(RunningMode, None, RealTime, Precomputation, Mixed)
enum class QuailtyMode : int32_t { Low, Medium, High };
RT_ENUM(QuailtyMode, Low, Medium, High)
enum class LoopMode : int32_t { Restart, Back };
RT_ENUM(LoopMode, Restart, Back)

struct Bool3 {
  bool x = false, y = false, z = false;
  bool operator==(const Bool3&) const = default;
  bool xy() const { return x && y; }
  bool zx() const { return z && x; }
  bool yx() const { return xy(); }
};

// What a pointer does in this frame: x tells that it goes down, y that it is held, and z that it comes up.
struct Utility {
  static Bool3 GetMouseInput(int32_t mouseIndex);
  static std::vector<Bool3> GetTouchInput();
};

// The layout of a UI element, to be put back later.
struct Rectangle {
  RT_RECORD(Rectangle)
  rt::Vector3 anchoredPosition;
  rt::Vector2 sizeDelta{100, 100}, anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f};
  rt::Vector3 localEuler, localScale = rt::Vector3::One();
  static const Rectangle identity;

  Rectangle() = default;
  // Without an element it is the identity.
  Rectangle(const rt::Ref<rt::RectTransform>& rect);
  Rectangle(rt::RectTransform* rect) : Rectangle(rt::Ref(rect)) {}
  explicit Rectangle(rt::Vector2 position) : anchoredPosition{position.x, position.y, 0} {}
  void Apply(const rt::Ref<rt::RectTransform>& rect) const;
};

// These four tell an editor how to show a field.
struct AlignAttribute {
  AlignAttribute(uint32_t align, bool toUp, std::string name = {})
      : Name(std::move(name)), Align(std::max(align, 1u)), ToUp(toUp) {}
  std::string Name;
  uint32_t Align;
  bool ToUp;
};
struct EnumNameAttribute {
  std::string _label;
  std::vector<std::string> _names;
  const std::string& GetLabel() const { return _label; }
  // A label of the editor is its text alone, so these two give the same.
  const std::vector<std::string>& GetNames() const { return _names; }
  const std::vector<std::string>& GetNamesWithString() const { return _names; }
};
struct FloatRangeSliderAttribute {
  FloatRangeSliderAttribute(float min, float max, std::string name = {})
      : Min(min), Max(std::max(min, max)), Name(std::move(name)) {}
  float Min, Max;
  std::string Name;
};
struct PMinAttribute {
  float MinF = 0;
  std::string PropertyName;
};

// What an editor calls the plain types of fields.
struct DefaultPropertyName {
  static constexpr std::string_view Enum = "Enum", Int = "int", UInt = "uint", Short = "short", UShort = "ushort",
                                    Float = "float", Bool = "bool", Byte = "byte", SByte = "sbyte", Char = "char",
                                    Double = "double", Long = "long", ULong = "ulong";

  static bool IsIntLike(std::string_view type);
  static bool IsCommonNumberProperty(std::string_view type) {
    return IsIntLike(type) || type == Float || type == Double;
  }
  static bool IsDefaultProperty(std::string_view type) {
    return IsCommonNumberProperty(type) || type == Enum || type == Char;
  }
};

}  // namespace Kestrum::GamePlay
