#pragma once
#include "engine/ui/Layout.h"

namespace rt {

// Sizes that an author sets, over those that the other components on the object ask for. Negative ones leave it to
// them.
class LayoutElement : public Component, public ILayoutElement {
  RT_OBJECT(LayoutElement)
 public:
  float GetMinWidth() const { return _minWidth; }
  void SetMinWidth(float width) { Layout::Change(*this, _minWidth, width); }
  float GetMinHeight() const { return _minHeight; }
  void SetMinHeight(float height) { Layout::Change(*this, _minHeight, height); }
  float GetPreferredWidth() const { return _preferredWidth; }
  void SetPreferredWidth(float width) { Layout::Change(*this, _preferredWidth, width); }
  float GetPreferredHeight() const { return _preferredHeight; }
  void SetPreferredHeight(float height) { Layout::Change(*this, _preferredHeight, height); }
  float GetFlexibleWidth() const { return _flexibleWidth; }
  void SetFlexibleWidth(float share) { Layout::Change(*this, _flexibleWidth, share); }
  float GetFlexibleHeight() const { return _flexibleHeight; }
  void SetFlexibleHeight(float share) { Layout::Change(*this, _flexibleHeight, share); }
  // Nobody arranges it.
  bool GetIgnoreLayout() const { return _ignoreLayout; }
  void SetIgnoreLayout(bool ignore) { Layout::Change(*this, _ignoreLayout, ignore); }

  LayoutSize GetLayoutSize(Axis axis) override;
  int GetLayoutPriority() const override { return 1; }

 protected:
  void Enter() override { Layout::MarkForRebuild(*this); }
  void Leave() override { Layout::MarkForRebuild(*this); }

 private:
  float _minWidth = -1, _minHeight = -1, _preferredWidth = -1, _preferredHeight = -1, _flexibleWidth = -1,
        _flexibleHeight = -1;
  bool _ignoreLayout = false;
};

}  // namespace rt
