#pragma once
#include <optional>

#include "engine/core/Delegate.h"
#include "engine/ui/TextGeometry.h"

namespace rt {

// How a label looks. Styles are copied and changed: GuiStyle large = Gui::GetLabelStyle(); large.fontSize = 30;
struct GuiStyle {
  int fontSize = 13;
  FontStyle fontStyle = FontStyle::Normal;
  TextAnchor alignment = TextAnchor::UpperLeft;
  Color textColor = Color::White();
  bool operator==(const GuiStyle&) const = default;
};

// Simple panels over everything, for tools: drawn at once, and only from Behaviour::OnImmediateGui. Rectangles are in
// pixels from the upper left corner of the screen, or of the window inside a window's function.
//
//   _place = Gui::Window(0, _place, {this, &Stats::DrawWindow});
class Gui {
 public:
  // Gives the rectangle back, moved when the user drags it.
  static Rect Window(int id, Rect place, const Action<int>& draw, const std::string& title = {});
  // Called in the window's function: all of the window can be dragged by.
  static void DragWindow();
  static void Label(Rect place, const std::string& text, const GuiStyle& style = GetLabelStyle());
  // Draws a button, and returns true in the frame in which the button is pressed.
  static bool Button(Rect place, const std::string& text);

  static const GuiStyle& GetLabelStyle();

  // The texts of the present frame's pass, in the order of drawing, with their places on the screen.
  struct DrawnText {
    Rect place;
    std::string text;
    GuiStyle style;
  };
  static const std::vector<DrawnText>& GetDrawnTexts();
};

}  // namespace rt
