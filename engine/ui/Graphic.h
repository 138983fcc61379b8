#pragma once
#include "engine/graphics/Material.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIGeometry.h"

namespace rt {

// An element of a canvas that is drawn in its rectangle, and takes hits there. One object carries one.
class Graphic : public Component {
  RT_OBJECT(Graphic)
 public:
  // Tints all of it.
  Color GetColor() const { return _color; }
  void SetColor(Color color) { Change(_color, color); }
  float GetAlpha() const { return _color.a; }
  void SetAlpha(float alpha) { SetColor({_color.r, _color.g, _color.b, alpha}); }
  // Returns the material that was set, or none when the graphic is drawn with the default material of its class.
  const Ref<Material>& GetMaterial() const { return _material; }
  void SetMaterial(const Ref<Material>& material) { Change(_material, material); }
  // Whether pointers can hit it, and whether masks cut it.
  bool GetRaycastTarget() const { return _raycastTarget; }
  void SetRaycastTarget(bool on) { _raycastTarget = on; }
  bool GetMaskable() const { return _maskable; }
  void SetMaskable(bool on) { _maskable = on; }

  // Returns the rectangle of the graphic's object, or null while content has put the graphic on an object without one.
  RectTransform* GetRectTransform() const { return GetTransform() ? GetTransform()->AsRect() : nullptr; }
  // The canvas that it is drawn by.
  Ref<Canvas> GetCanvas() const;

  // What is drawn has to be built anew before the next frame; the rectangle's own changes are noticed without it.
  void MarkChanged() { _isChanged = true; }

  // For the canvas, which draws with so many pixels to a unit; 0 where that depends on the distance. The version
  // changes with the geometry.
  const UIGeometry& GetGeometry(float pixelsPerUnit);
  uint64_t GetVersion() const { return _version; }
  virtual Ref<Material> GetDrawnMaterial() const;

 protected:
  // Changes a setting that shows in what is drawn.
  template <class T>
  void Change(T& setting, const std::type_identity_t<T>& value) {
    if (setting == value) return;
    setting = value;
    MarkChanged();
  }
  virtual void Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) = 0;
  // Asked before each use of the geometry: the moment to notice changes that nobody announces.
  virtual void LookForChanges() {}
  void OnAdded() override;
  void Enter() override;
  void Leave() override;

 private:
  Color _color = Color::White();
  Ref<Material> _material;
  bool _raycastTarget = true, _maskable = true;

  UIGeometry _geometry;
  Rect _builtRect;
  float _builtScale = 0;
  bool _isChanged = true;
  uint64_t _version = 0;
};

}  // namespace rt
