#pragma once
#include "engine/ui/RectTransform.h"

namespace App::Main::TinyModule {

// An open book whose lower right corner can be folded over, made of turned masks and pictures. The owner fills in the
// rectangles, all anchored at their middles, and nested like this. Masks are RectMasks that follow their rotation, and
// so is `top`, which keeps its shadow on the page.
//
//   otherMask > other, otherShadow                       the left half, which stays
//   root > bottomMask > bottom, bottomShadow             what the fold uncovers
//   root > topMask > top > topShadow                     the right half
//   root > topMask > backMask > back, backShadow         its flap
struct VirtualPaper2DUI {
  rt::Ref<rt::RectTransform> otherMask, other, otherShadow;
  rt::Ref<rt::RectTransform> root;
  rt::Ref<rt::RectTransform> topMask, top, topShadow;
  rt::Ref<rt::RectTransform> backMask, back, backShadow;
  float topShadowOffset = 100;
  rt::Ref<rt::RectTransform> bottomMask, bottom, bottomShadow;
  float bottomShadowOffset = 75;

  // Lays the whole sheet out flat at that size.
  void Reset(rt::Vector2 sizeDelta);
  // Folds the corner to a position in the space of `root`. A fold that would leave the sheet is not made.
  void Update(rt::Vector2 position);

 private:
  struct Fold;
  void PlaceMasks(const Fold& fold);
  void PlaceShadows(const Fold& fold);
};

}  // namespace App::Main::TinyModule
