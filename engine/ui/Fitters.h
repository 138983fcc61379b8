#pragma once
#include "engine/ui/Layout.h"

namespace rt {

enum class FitMode { Unconstrained, MinSize, PreferredSize };
RT_ENUM(FitMode, Unconstrained, MinSize, PreferredSize)

// Makes its rectangle as large as its content asks for.
class ContentSizeFitter : public LayoutController {
  RT_OBJECT(ContentSizeFitter)
 public:
  void SetVerticalFit(FitMode fit) { Layout::Change(*this, _verticalFit, fit); }

  void Arrange(Axis axis) override;
  bool ArrangesItself() const override { return true; }

 private:
  FitMode _horizontalFit = FitMode::Unconstrained, _verticalFit = FitMode::Unconstrained;
};

enum class AspectMode { None, WidthControlsHeight, HeightControlsWidth, FitInParent, EnvelopeParent };
RT_ENUM(AspectMode, None, WidthControlsHeight, HeightControlsWidth, FitInParent, EnvelopeParent)

// Keeps its rectangle's width to height. In a column the width controls the height, in a row the height the width.
class AspectRatioFitter : public LayoutController, public ILayoutElement {
  RT_OBJECT(AspectRatioFitter)
 public:
  void SetAspectMode(AspectMode mode) { Layout::Change(*this, _aspectMode, mode); }
  float GetAspectRatio() const { return _aspectRatio; }
  void SetAspectRatio(float ratio) { Layout::Change(*this, _aspectRatio, std::clamp(ratio, 0.001f, 1000.0f)); }
  // With its parent it lies in the middle, unless it keeps the offset from there that it was given.
  void SetKeepsOffset(bool keepsOffset) { Layout::Change(*this, _keepsOffset, keepsOffset); }

  void Arrange(Axis axis) override;
  bool ArrangesItself() const override { return true; }
  // Asks for the side that follows from the other one, whatever its picture asks for.
  LayoutSize GetLayoutSize(Axis axis) override;
  int GetLayoutPriority() const override { return 1; }

 private:
  AspectMode _aspectMode = AspectMode::None;
  float _aspectRatio = 1;
  bool _keepsOffset = false;
};

}  // namespace rt
