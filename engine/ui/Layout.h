#pragma once
#include "engine/ui/RectTransform.h"

namespace rt {

// What an element asks for along one axis. Negative values say nothing.
struct LayoutSize {
  float min = -1, preferred = -1;
  float flexible = -1;  // its share of the room that is left over
};

// Implemented by components that know how large they would like to be.
class ILayoutElement : public Interface {
 public:
  RT_INTERFACE(ILayoutElement)
  virtual LayoutSize GetLayoutSize(Axis axis) = 0;
  // The highest one that says something has its way; equal ones get the larger value.
  virtual int GetLayoutPriority() const { return 0; }
};

// Gives sizes and places to its own rectangle or to those of its children.
class LayoutController : public Component {
  RT_OBJECT(LayoutController)
 public:
  // First along the horizontal axis, for all controllers from the top downwards, then along the other.
  virtual void Arrange(Axis axis) = 0;
  // It changes its own rectangle, and so goes before those that arrange the children in it.
  virtual bool ArrangesItself() const { return false; }

 protected:
  void OnAdded() override;
  void Enter() override;
  void Leave() override;
  RectTransform& GetRect() const { return *GetTransform()->AsRect(); }
  // Active children, without those that a LayoutElement takes out.
  std::vector<RectTransform*> GetArranged() const;

 private:
  friend class Layout;
  // What it was arranged for.
  Vector2 _size;
  std::vector<int> _children;  // their instance ids: a new child may lie where an old one was in memory
};

// Layouts are brought up to date once a frame, and only where something has changed.
class Layout {
 public:
  // What all components on the object ask for together; the preferred size is never below the least one. Where they say
  // nothing at all, it is `unsaid`.
  static LayoutSize GetSize(const RectTransform& rect, Axis axis, float unsaid = 0);
  static Vector2 GetPreferredSize(const RectTransform& rect);

  // The element, or what this component asks for it, has another size: whatever arranges it does so anew before the
  // next frame is drawn.
  static void MarkForRebuild(const Component& component);
  // Changes a setting of a component that arranges elements or asks for their sizes.
  template <class T>
  static void Change(const Component& component, T& setting, std::type_identity_t<T> value) {
    if (setting == value) return;
    setting = value;
    MarkForRebuild(component);
  }
  static void RebuildNow(const Ref<RectTransform>& rect);
  // Canvas::ForceUpdateCanvases calls it.
  static void Update();
};

}  // namespace rt
