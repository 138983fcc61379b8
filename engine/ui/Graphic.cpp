/*
 * Holds what a graphic draws and builds it again only when it is asked for after a change.
 * Entering puts the graphic into its rectangle's slot. GetGeometry first lets the class look for
 * unannounced changes, then compares the rectangle and the scale with those of the last build.
 */
#include "engine/ui/Graphic.h"

#include "engine/core/Log.h"
#include "engine/scene/content/AuthoredProperty.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"

namespace rt {

Ref<Canvas> Graphic::GetCanvas() const { return GetComponentInParent<Canvas>(); }

void Graphic::OnAdded() { RectTransform::Of(*GetSceneObject()); }
void Graphic::Enter() {
  RectTransform& rect = RectTransform::Of(*GetSceneObject());
  if (const Graphic* hidden = std::exchange(rect.elements.graphic, this); hidden && hidden != this)
    LogWarning(fmt::format("One object carries one graphic: the {} is not drawn", hidden->GetType().GetName()), this);
  MarkChanged();
  Layout::MarkForRebuild(rect);
}
void Graphic::Leave() {
  RectTransform& rect = RectTransform::Of(*GetSceneObject());
  // Another graphic may have taken the slot since, and must keep it.
  if (rect.elements.graphic == this) rect.elements.graphic = nullptr;
  Layout::MarkForRebuild(rect);
}

const UIGeometry& Graphic::GetGeometry(float pixelsPerUnit) {
  // Counted over all graphics, so that two builds never share a version, even if a new graphic
  // gets the address of an old one.
  static uint64_t versions = 0;
  LookForChanges();
  Rect rect = GetRectTransform()->GetRect();
  if (!_isChanged && rect == _builtRect && pixelsPerUnit == _builtScale) return _geometry;
  // Cleared before Build, so that a change marked during it leads to another build.
  _isChanged = false;
  _builtRect = rect;
  _builtScale = pixelsPerUnit;
  _version = ++versions;
  // The memory of the last one serves the new one.
  for (UIGeometry::Part& part : _geometry.parts) part.corners.clear();
  Build(_geometry, rect, pixelsPerUnit);
  _geometry.Finish();
  return _geometry;
}

Ref<Material> Graphic::GetDrawnMaterial() const {
  // One material for all who set none, which lets a canvas draw them together.
  static const Ref<Material> common = New<Material>(Shader::Find("UI/Default"));
  return _material ? _material : common;
}

RT_CLASS(Graphic, RT_BASES(Component), RT_AUTHORED(color, Color), RT_AUTHORED(material, Material),
         RT_AUTHORED(raycastTarget, RaycastTarget), RT_AUTHORED(maskable, Maskable), RT_PROPERTY(Alpha).As("alpha"));

}  // namespace rt
