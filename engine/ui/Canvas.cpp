/*
 * Places canvases on the screen, before a camera or in the world, and turns the graphics below
 * them into meshes. PlaceCanvases runs early in a frame; ForceUpdateCanvases later places them
 * again, runs the layout, rebuilds the mesh of each canvas from GetDrawn and hooks in the overlay
 * pass if it is needed. Cameras take the other canvases through the Renderer overrides. The list
 * of entered canvases is shared by all of this, while canvases, groups and masks further up or
 * down are found through the element slots of the RectTransforms.
 */
#include "engine/ui/Canvas.h"

#include "engine/device/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/SortingLayers.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/tasks/MainLoop.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectMask.h"

namespace rt {
namespace {

// Plain pointers: Enter adds a canvas, and Leave has to take it out before it goes. The order is
// that of entering, which GetDrawn uses to settle ties.
std::vector<Canvas*> canvases;

// Once before the scripts of a frame run, so that they find the sizes of this frame's screen, and once before it is
// drawn.
const MainLoop::OwnStep loopSteps[] = {
    {MainLoop::kEarlyUpdate, "", {"PlaceCanvases", &Canvas::PlaceCanvases}},
    {MainLoop::kPostLateUpdate, "Render", {"Canvases", &Canvas::ForceUpdateCanvases}}};

// What a transform adds to the placement of the one above it. Most elements are neither turned nor scaled.
Matrix4x4 Below(const Matrix4x4& parent, const Transform& child) {
  Vector3 place = child.GetLocalPosition();
  // Without a turn or a scale the parent's axes stay as they are and only the origin moves, so one
  // transformed point replaces a matrix product.
  if (child.GetLocalRotation() == Quaternion::Identity() && child.GetLocalScale() == Vector3::One()) {
    Matrix4x4 moved = parent;
    Vector3 to = parent.MultiplyPoint3x4(place);
    moved.At(0, 3) = to.x, moved.At(1, 3) = to.y, moved.At(2, 3) = to.z;
    return moved;
  }
  return parent * Matrix4x4::TRS(place, child.GetLocalRotation(), child.GetLocalScale());
}

// Sizes stop at 0, so rectangles that do not meet give an empty one: 0 to 10 and 20 to 30 give a
// start of 20 and a width of 0.
Rect Intersect(const Rect& a, const Rect& b) {
  Vector2 min{std::max(a.x, b.x), std::max(a.y, b.y)};
  return {min.x, min.y, std::max(std::min(a.Max().x, b.Max().x) - min.x, 0.0f),
          std::max(std::min(a.Max().y, b.Max().y) - min.y, 0.0f)};
}

// What an element has from those above it.
struct Inherited {
  Matrix4x4 toCanvas;
  float alpha = 1;
  bool takesHits = true;
  // Unset means that nothing cuts; an empty rectangle, in contrast, cuts everything.
  std::optional<Rect> clip;
  std::vector<Vector3> edges;

  // Turns each side of a mask into an edge whose Dot with (x, y, 1) is 0 on the side and positive
  // within. For the square (0,0), (0,10), (10,10), (10,0) the first side runs along (0,10) and has
  // the normal (10,0); the depth is 100, so the edge is (10,0,0).
  void AddEdges(std::array<Vector3, 4> corners) {
    for (Vector3& corner : corners) corner = toCanvas.MultiplyPoint3x4(corner);
    for (int i = 0; i < 4; ++i) {
      Vector2 from = corners[i].XY(), along = corners[(i + 1) % 4].XY() - from, normal{along.y, -along.x};
      // The corner after next lies across from this side, so the sign shows which way is inwards,
      // even if the mask is mirrored.
      float depth = Dot(normal, corners[(i + 2) % 4].XY() - from);
      if (depth < 0) normal = -normal;
      // A mask without area has no inside: (0, 0, -1) gives -1 for any point and so cuts off
      // everything.
      edges.push_back(depth == 0 ? Vector3{0, 0, -1} : Vector3{normal.x, normal.y, -Dot(normal, from)});
    }
  }
  // Has to be called from the outermost group inwards, since ignoreParentGroups drops what was
  // joined before. An alpha of 0.5 within 0.5 gives 0.25, or 0.5 if the inner group ignores its
  // parents.
  void Join(const CanvasGroup& group) {
    alpha = group.ignoreParentGroups ? group.alpha : alpha * group.alpha;
    takesHits = group.blocksRaycasts && (takesHits || group.ignoreParentGroups);
  }
};

// Walks depth first, an element before its children and siblings in their order, which yields the
// elements from back to front. The state is a copy, so what a group or mask adds reaches only the
// branch below it.
void Find(const Canvas& canvas, Transform& at, Inherited state, std::vector<CanvasElement>& found) {
  if (RectTransform* rect = at.AsRect()) {
    const RectTransform::Elements& elements = rect->elements;
    // An inner canvas that overrides the sorting gathers its elements by itself, and one that is
    // switched off shows none. Any other is walked through as part of this canvas.
    if (elements.canvas && elements.canvas != &canvas &&
        (elements.canvas->GetOverrideSorting() || !elements.canvas->GetEnabled()))
      return;
    if (elements.group) state.Join(*elements.group);
    if (elements.graphic) {
      bool isCut = elements.graphic->GetMaskable();
      found.push_back(
          {elements.graphic, state.toCanvas, state.alpha, state.takesHits, isCut ? state.clip : std::nullopt});
      if (isCut) found.back().edges = state.edges;
    }
    // This comes after the graphic was added, so a mask cuts what lies below it but not the
    // graphic on its own object.
    if (elements.mask && elements.mask->followsRotation) {
      state.AddEdges(rect->GetLocalCorners());
    } else if (elements.mask) {
      Rect shown = MoveRect(state.toCanvas, rect->GetRect());
      state.clip = state.clip ? Intersect(*state.clip, shown) : shown;
    }
  }
  for (const Ref<Transform>& child : at.GetChildren()) {
    if (!child->GetSceneObject()->GetActiveSelf()) continue;
    Inherited below = state;
    below.toCanvas = Below(state.toCanvas, *child);
    Find(canvas, *child, below, found);
  }
}

}  // namespace

void Canvas::PlaceCanvases() {
  // The scalers go first because Fit divides by the scale factor.
  CanvasScaler::ApplyAll();
  for (size_t i = 0; i < canvases.size(); ++i) canvases[i]->Fit();
}

void Canvas::OnAdded() { RectTransform::Of(*GetSceneObject()); }
// Those that are switched off stand there too, so that the ones above and below it stay what they are.
void Canvas::OnCreated() { RectTransform::Of(*GetSceneObject()).elements.canvas = this; }
void Canvas::OnDestroyed() {
  RectTransform* rect = GetTransform()->AsRect();
  // Another canvas may hold the slot by now, and then it has to stay.
  if (rect && rect->elements.canvas == this) rect->elements.canvas = nullptr;
}
void Canvas::Enter() {
  // The slot and the list have to be filled before Fit, which finds the root through the one and
  // its followers through the other.
  RectTransform::Of(*GetSceneObject()).elements.canvas = this;
  canvases.push_back(this);
  Fit();
}
void Canvas::Leave() {
  std::erase(canvases, this);
  // Only a canvas that Fit has entered as a renderer leaves there. Clearing the flag lets Fit
  // enter it again later.
  if (std::exchange(_isSeenByCameras, false)) Renderer::Leave();
}

// Only this canvas is fitted at once. Inner ones, which go by the root's mode, follow at the next
// PlaceCanvases.
void Canvas::SetMode(CanvasMode mode) {
  _mode = mode;
  Fit();
}
void Canvas::SetWorldCamera(const Ref<rt::Camera>& camera) {
  _worldCamera = camera;
  Fit();
}
void Canvas::SetPlaneDistance(float distance) {
  _planeDistance = distance;
  Fit();
}
void Canvas::SetScaleFactor(float factor) {
  // Fit and UpdateMesh divide by the factor, so 0 must not get in.
  if (factor <= 0) throw ArgumentOutOfRangeException("factor", "A canvas's scale is above 0.");
  _scaleFactor = factor;
  Fit();
}

// The walk starts at the canvas's own object, so its own switch counts too.
bool Canvas::IsHidden() const {
  for (const Transform* up = GetTransform().Get(); up; up = up->GetParent().Get()) {
    if (up->AsRect() && up->AsRect()->elements.canvas && !up->AsRect()->elements.canvas->GetEnabled()) return true;
  }
  return false;
}
// Goes on to the very top and keeps the last canvas met, whether or not it is switched on or one
// in between overrides the sorting.
Ref<Canvas> Canvas::GetRootCanvas() const {
  const Canvas* top = this;
  for (const Transform* up = GetTransform().Get(); up; up = up->GetParent().Get()) {
    if (up->AsRect() && up->AsRect()->elements.canvas) top = up->AsRect()->elements.canvas;
  }
  return const_cast<Canvas*>(top);
}
Ref<Canvas> Canvas::GetDrawingCanvas() const {
  for (const Transform* up = GetTransform().Get(); up; up = up->GetParent().Get()) {
    Canvas* canvas = up->AsRect() ? up->AsRect()->elements.canvas : nullptr;
    if (canvas && canvas->DrawsItself()) return canvas;
  }
  // While hidden, no canvas on the way draws itself, and the answer is this one rather than null.
  return const_cast<Canvas*>(this);
}
CanvasMode Canvas::GetEffectiveMode() const {
  Ref<Canvas> root = GetRootCanvas();
  return root->_mode == CanvasMode::Camera && !root->_worldCamera ? CanvasMode::Overlay : root->_mode;
}
Ref<Camera> Canvas::GetEventCamera() const {
  if (GetEffectiveMode() == CanvasMode::Overlay) return nullptr;
  Ref<Canvas> root = GetRootCanvas();
  // The main camera steps in only in World, since a root in Camera mode without a camera has
  // already counted as an overlay.
  return root->_worldCamera ? root->_worldCamera : Camera::GetMain();
}

Rect Canvas::GetPixelRect() const {
  Ref<Canvas> root = GetRootCanvas();
  switch (GetEffectiveMode()) {
    case CanvasMode::Overlay:
      return {0, 0, float(Screen::Get().width), float(Screen::Get().height)};
    case CanvasMode::Camera:
      // The effective mode is Camera only if the root has a camera, so there is one here.
      return root->_worldCamera->GetPixelRect();
    case CanvasMode::World:
      break;
  }
  return root->GetTransform()->AsRect()->GetRect();
}

// Keeps the entry among the cameras' renderers up to date, then gives a root canvas outside World
// its size, place, turn and scale. Values are set only where they differ, so a canvas that already
// fits is not touched.
void Canvas::Fit() {
  RectTransform* rect = IsActiveAndEnabled() ? GetTransform()->AsRect() : nullptr;
  if (!rect) return;
  CanvasMode mode = GetEffectiveMode();
  bool isSeen = mode != CanvasMode::Overlay && DrawsItself();
  // Overlays are drawn by DrawOverlays, and inner canvases by the one that gathers them, so
  // neither may be entered for the cameras. The exchange makes this run only when the answer
  // changes.
  if (std::exchange(_isSeenByCameras, isSeen) != isSeen) {
    Renderer::Leave();
    // Cameras draw equal ones in the order of their coming: it has to be that of this list.
    for (auto next = std::ranges::find(canvases, this); isSeen && next != canvases.end(); ++next) {
      if (!(*next)->_isSeenByCameras) continue;
      (*next)->Renderer::Leave();
      (*next)->Renderer::Enter();
    }
  }
  // Inner canvases and those in the world keep the transform they were given.
  if (!GetIsRoot() || mode == CanvasMode::World) return;

  Rect pixels = GetPixelRect();
  Vector2 middle = pixels.Center();
  Vector3 place{middle.x, middle.y, 0};
  Quaternion rotation = Quaternion::Identity();
  float scale = _scaleFactor;
  if (mode == CanvasMode::Camera) {
    rotation = _worldCamera->GetTransform()->GetRotation();
    place = _worldCamera->ScreenToWorldPoint({middle.x, middle.y, _planeDistance});
    Vector3 top = _worldCamera->ScreenToWorldPoint({middle.x, pixels.Max().y, _planeDistance});
    // Twice the way from the middle to the top is the height of the view at the plane; divided by
    // its pixels it is the size of one pixel there. A way of 10 and 1000 pixels give 0.02 units. A
    // view without height gives 0 instead of a division by 0.
    scale *= pixels.height > 0 ? Distance(top, place) * 2 / pixels.height : 0;
  }
  // At a factor of 2, a screen of 1920 by 1080 gives 960 by 540 units, which the scale then brings
  // back to full size.
  Vector2 size = pixels.Size() / _scaleFactor;
  // The place computed above is the middle of the view, so the pivot has to be the middle of the
  // rectangle.
  if (rect->GetPivot() != Vector2{0.5f, 0.5f}) rect->SetPivot({0.5f, 0.5f});
  if (rect->GetAnchorMin() != rect->GetAnchorMax()) rect->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  if (rect->GetSizeDelta() != size) rect->SetSizeDelta(size);
  Vector3 scales{scale, scale, scale};
  if (Ref<Transform> parent = rect->GetParent()) {
    Vector3 above = parent->GetLossyScale();
    // Undoes the scale of the parents: 2 below a parent of 4 becomes 0.5. An axis that they
    // flatten to 0 gets 0, as nothing can undo that.
    scales = {above.x ? scale / above.x : 0, above.y ? scale / above.y : 0, above.z ? scale / above.z : 0};
  }
  if (rect->GetLocalScale() != scales) rect->SetLocalScale(scales);
  if (rect->GetPosition() != place) rect->SetPosition(place);
  if (rect->GetRotation() != rotation) rect->SetRotation(rotation);
}

Vector2 Canvas::PixelAdjustPoint(Vector2 point) const {
  if (!GetRootCanvas()->_pixelPerfect || GetEffectiveMode() == CanvasMode::World) return point;
  // Halves go away from zero: 2.5 becomes 3, and -2.5 becomes -3.
  return {std::round(point.x), std::round(point.y)};
}
std::vector<Ref<Canvas>> Canvas::GetDrawn() {
  std::vector<std::tuple<int, int, size_t>> order;  // the last is the place in the list
  for (size_t i = 0; i < canvases.size(); ++i) {
    const Canvas& canvas = *canvases[i];
    if (!canvas.DrawsItself()) continue;
    order.emplace_back(SortingLayers::GetOrder(canvas.GetSortingLayerID()), canvas.GetSortingOrder(), i);
  }
  // Tuples compare from left to right: the layer decides, then the number within it, then who
  // entered first. Layer 0 with number 5 comes before layer 1 with number -3.
  std::sort(order.begin(), order.end());
  std::vector<Ref<Canvas>> drawn;
  for (auto& [layer, number, place] : order) drawn.push_back(canvases[place]);
  return drawn;
}

std::vector<CanvasElement> Canvas::FindElements() const {
  if (IsHidden()) return {};
  Inherited state{Matrix4x4::Identity()};
  // A canvas that draws itself still has the groups above it.
  std::vector<const CanvasGroup*> groups;
  // Starts at the parent because Find joins the group on this object; starting here would apply
  // its alpha twice. Only groups are taken over, not the masks above.
  for (Ref<Transform> up = GetTransform()->GetParent(); up; up = up->GetParent()) {
    if (up->AsRect() && up->AsRect()->elements.group) groups.push_back(up->AsRect()->elements.group);
  }
  // The groups were gathered from the inside out, so they are joined backwards.
  for (size_t i = groups.size(); i-- > 0;) state.Join(*groups[i]);
  std::vector<CanvasElement> found;
  Find(*this, *GetTransform(), state, found);
  return found;
}

// Hands the visible elements to the mesh in drawing order; the mesh itself finds out whether
// anything has changed.
void Canvas::UpdateMesh() {
  std::vector<CanvasMesh::Item> items;
  float scale = GetRootCanvas()->_scaleFactor;
  bool isInWorld = GetEffectiveMode() == CanvasMode::World;
  bool isSnapped = GetRootCanvas()->_pixelPerfect && !isInWorld;
  for (CanvasElement& element : FindElements()) {
    if (element.alpha <= 0) continue;
    const UIGeometry& geometry = element.graphic->GetGeometry(isInWorld ? 0 : scale);
    if (geometry.parts.empty()) continue;
    if (isSnapped) {
      // The element moves as a whole, so that its lower left corner lies on the grid.
      Rect rect = element.graphic->GetRectTransform()->GetRect();
      Vector3 corner = element.toCanvas.MultiplyPoint3x4({rect.x, rect.y, 0});
      Vector2 half = GetTransform()->AsRect()->GetSize() * 0.5f;
      // Positions count from the middle, so half the size is added before rounding to pixels and
      // taken off again after. At scale 2 with a half of 100, a corner at 0.3 lies at pixel 200.6;
      // that rounds to 201, or 100.5 units, so the element moves by 0.2.
      auto way = [&](float at, float middle) { return std::round((at + middle) * scale) / scale - middle - at; };
      element.toCanvas.At(0, 3) += way(corner.x, half.x);
      element.toCanvas.At(1, 3) += way(corner.y, half.y);
    }
    // The geometry goes along as a pointer, so a change behind the same address shows only in the
    // version.
    items.push_back({&geometry, element.graphic->GetVersion(), element.graphic->GetDrawnMaterial(), element.toCanvas,
                     element.alpha, element.clip, element.edges});
  }
  _mesh.Update(std::move(items));
}

void Canvas::ForceUpdateCanvases() {
  // The order matters: the layout needs the sizes of the canvases, and the meshes need the
  // rectangles that the layout leaves.
  PlaceCanvases();
  Layout::Update();
  bool hasOverlay = false;
  for (const Ref<Canvas>& canvas : GetDrawn()) {
    canvas->UpdateMesh();
    hasOverlay |= canvas->GetEffectiveMode() == CanvasMode::Overlay;
  }
  // Anew each time: whoever resets the render loop takes away the listener.
  RenderLoop::DrawingOverlay.Remove(&DrawOverlays);
  // As the listener was removed just before, several calls in one frame still draw the overlays
  // only once.
  if (hasOverlay) RenderLoop::DrawingOverlay.Add(&DrawOverlays);
}

void Canvas::DrawOverlays(CommandBuffer& commands) {
  const Screen& screen = Screen::Get();
  commands.SetViewport({0, 0, screen.width, screen.height});
  // One unit is one pixel, counted from the lower left corner, which is the space in which Fit
  // places overlays.
  commands.SetViewProjection(Matrix4x4::Identity(), Matrix4x4::Ortho(0, screen.width, 0, screen.height, -10000, 10000));
  // What the cameras have drawn lies behind all of it.
  commands.OverrideState(DepthState{CompareFunction::Always, false}, std::nullopt);
  std::vector<RendererDraw> draws;
  // Without a depth test later draws cover earlier ones, so the order of GetDrawn is what puts one
  // canvas over another.
  for (const Ref<Canvas>& canvas : GetDrawn()) {
    if (canvas->GetEffectiveMode() == CanvasMode::Overlay) canvas->CollectDraws(draws);
  }
  for (const RendererDraw& draw : draws) {
    commands.DrawMesh(draw.mesh, draw.matrix, draw.material, draw.subMesh, CommandBuffer::kAllPasses, draw.values);
  }
  // Otherwise the forced depth state would also hold for the commands that follow.
  commands.OverrideState(std::nullopt, std::nullopt);
}

Bounds Canvas::GetBounds() const {
  const Bounds bounds = TransformBounds(GetTransform()->GetLocalToWorldMatrix(), _mesh.GetBounds());
  // Those that belong together are equally far away, wherever their elements are; before a camera, all of one plane.
  const Ref<Canvas> root = GetRootCanvas();
  const bool isBeforeCamera = GetEffectiveMode() == CanvasMode::Camera;
  if (root.Get() == this && !isBeforeCamera) return bounds;
  // The root returns its own bounds above when it is asked, so this call goes no deeper.
  const Vector3 middle = isBeforeCamera ? root->GetTransform()->GetPosition() : root->GetBounds().center;
  const Vector3 way = bounds.center - middle;
  // Grown by the shift of its centre, the box still covers the real one: 6 to 8 around a middle of
  // 5 has centre 7 and extent 1, so the extent becomes 3 and the box reaches from 2 to 8.
  return {middle, bounds.extents + Vector3{std::abs(way.x), std::abs(way.y), std::abs(way.z)}};
}
void Canvas::CollectDraws(std::vector<RendererDraw>& draws) {
  const Matrix4x4& matrix = GetTransform()->GetLocalToWorldMatrix();
  // The mesh stays in the canvas's space and only the copies get the matrix, so a canvas that
  // merely moves needs no new mesh.
  for (const RendererDraw& draw : _mesh.GetDraws()) draws.emplace_back(draw).matrix = matrix;
}
bool Canvas::IsSeenBy(const rt::Camera& camera) const {
  // Overlays say yes as well, but Fit keeps them from being entered as renderers.
  return GetEffectiveMode() != CanvasMode::Camera || GetRootCanvas()->_worldCamera.Get() == &camera;
}

RT_CLASS(Canvas, RT_BASES(Renderer), RT_AUTHORED(mode, Mode), RT_AUTHORED(worldCamera, WorldCamera),
         RT_AUTHORED(planeDistance, PlaneDistance), RT_AUTHORED(scaleFactor, ScaleFactor),
         RT_STORED(referencePixelsPerUnit), RT_AUTHORED(pixelPerfect, PixelPerfect),
         RT_AUTHORED(overrideSorting, OverrideSorting), RT_GETTER(IsRoot).As("isRootCanvas"));

}  // namespace rt
