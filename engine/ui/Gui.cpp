/*
 * Draws tool panels immediately, each box or text with a mesh and command buffer of its own. One
 * shared state holds the frame's texts, the window whose function runs and the window being
 * dragged. The public methods reach it through Use, whose first call in a frame clears the texts
 * and ends a finished drag. Places count from the upper left; OnScreen adds the window's corner,
 * and Upright turns y round just before drawing.
 */
#include "engine/ui/Gui.h"

#include "engine/core/StateReset.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/tasks/Time.h"
#include "engine/ui/CanvasMesh.h"

namespace rt {
namespace {

constexpr Color kWindowColor{0, 0, 0, 0.6f}, kButtonColor{0.25f, 0.25f, 0.25f, 0.85f};

struct State {
  int64_t frame = -1;
  std::vector<Gui::DrawnText> texts;
  // The window whose function runs.
  std::optional<int> window;
  // The window's rectangle on the screen, which counts only while window is set.
  Rect place;
  std::optional<int> dragged;
  Vector2 grip;  // from the dragged window's corner
};
State& Use() {
  static State state;
  // The exchange stores the present frame and hands back the last one, so what follows runs once a
  // frame.
  if (std::exchange(state.frame, Time::GetFrameCount()) == Time::GetFrameCount()) return state;
  state.texts.clear();
  // The window may have been away when it was let go.
  bool isStillHeld = Input::GetMouseButton(0) ? !Input::GetMouseButtonDown(0) : Input::GetMouseButtonUp(0);
  if (!isStillHeld) state.dragged.reset();
  return state;
}

// From the upper left corner.
Vector2 GetPointer() {
  Vector2 pointer = Input::GetMousePosition();
  return {pointer.x, float(Screen::Get().height) - pointer.y};
}
Rect OnScreen(Rect place) {
  const State& state = Use();
  if (state.window) place.x += state.place.x, place.y += state.place.y;
  return place;
}
// With y upwards, as everything else is drawn.
Rect Upright(const Rect& place) {
  // On a screen 600 high, a place at y 10 with height 20 gets y 570, its lower edge.
  return {place.x, float(Screen::Get().height) - place.y - place.height, place.width, place.height};
}

void Draw(UIGeometry& geometry, const char* shader) {
  // Without a device nothing is drawn, but Label has noted its text by then.
  if (!GraphicsDevice::Exists()) return;
  geometry.Finish();
  CanvasMesh mesh;
  // The mesh lives for this call alone, so there is no earlier version to tell apart and 1 will
  // do.
  mesh.Update({{&geometry, 1, New<Material>(Shader::Find(shader)), Matrix4x4::Identity(), 1, std::nullopt}});
  auto width = float(Screen::Get().width), height = float(Screen::Get().height);
  auto commands = New<CommandBuffer>();
  commands->SetCameraTarget(nullptr);
  commands->SetRenderTarget(TargetId::CameraTarget());
  // One unit is one pixel, with the origin in the lower left corner.
  commands->SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Ortho(0, width, 0, height, -1, 1));
  commands->OverrideState(DepthState{CompareFunction::Always, false}, std::nullopt);
  for (const RendererDraw& draw : mesh.GetDraws()) {
    commands->DrawMesh(draw.mesh, draw.matrix, draw.material, draw.subMesh, CommandBuffer::kAllPasses, draw.values);
  }
  commands->OverrideState(std::nullopt, std::nullopt);
  GraphicsDevice::Get().Execute(*commands);
}
void DrawBox(const Rect& onScreen, Color color) {
  UIGeometry geometry;
  AddQuad(geometry.Use(nullptr), Upright(onScreen), {0, 0, 1, 1}, color.To32());
  Draw(geometry, "UI/Default");
}

}  // namespace

const GuiStyle& Gui::GetLabelStyle() {
  static const GuiStyle style;
  return style;
}
const std::vector<Gui::DrawnText>& Gui::GetDrawnTexts() { return Use().texts; }

Rect Gui::Window(int id, Rect place, const Action<int>& draw, const std::string& title) {
  State& state = Use();
  if (state.dragged == id) {
    // With a grip of (15, 5) and the pointer at (115, 45) the corner comes to (100, 40). The
    // caller has to pass the returned place in again, or the window jumps back when the drag ends.
    Vector2 corner = GetPointer() - state.grip;
    place.x = corner.x, place.y = corner.y;
  }
  DrawBox(place, kWindowColor);
  // Puts the outer window back on leaving, even when the function throws; otherwise later labels
  // would be shifted by this window's corner.
  struct Inside {
    explicit Inside(State& state) : state(state), window(state.window), place(state.place) {}
    ~Inside() { state.window = window, state.place = place; }
    State& state;
    std::optional<int> window;
    Rect place;
  } inside(state);
  state.window = id;
  state.place = place;
  GuiStyle heading = GetLabelStyle();
  heading.alignment = TextAnchor::UpperCenter;
  // Comes after the place is set, since Label counts from the window's corner.
  if (!title.empty()) Label({0, 2, place.width, 18}, title, heading);
  draw(id);
  return place;
}

void Gui::DragWindow() {
  State& state = Use();
  // Only a fresh press inside the window takes hold, and the first window to do so keeps it until
  // the drag ends.
  if (!state.window || state.dragged || !Input::GetMouseButtonDown(0) || !state.place.Contains(GetPointer())) return;
  state.dragged = state.window;
  state.grip = GetPointer() - state.place.Min();
}

void Gui::Label(Rect place, const std::string& text, const GuiStyle& style) {
  Rect onScreen = OnScreen(place);
  Use().texts.push_back({onScreen, text, style});
  TextFormat format;
  format.letters = {float(style.fontSize), style.fontStyle, {}};
  format.width = place.width;
  UIGeometry geometry;
  AddText(geometry, TextLayout(text, format), {Upright(onScreen), style.alignment, style.textColor});
  Draw(geometry, "Text/Default");
}

bool Gui::Button(Rect place, const std::string& text) {
  Rect onScreen = OnScreen(place);
  DrawBox(onScreen, kButtonColor);
  GuiStyle style = GetLabelStyle();
  style.alignment = TextAnchor::MiddleCenter;
  // Gets the place as it was given, because Label adds the window's corner itself; onScreen would
  // be shifted twice.
  Label(place, text, style);
  return Input::GetMouseButtonDown(0) && onScreen.Contains(GetPointer());
}

// The frame goes back to -1 as well, so the next Use begins afresh.
static const StateReset reset(Until::ProcessEnds, [] { Use() = {}; });

}  // namespace rt
