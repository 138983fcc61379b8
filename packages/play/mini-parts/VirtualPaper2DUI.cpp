#include "play/mini-parts/VirtualPaper2DUI.h"

namespace App::Main::TinyModule {
namespace {

constexpr double kNearestToEdge = 0.001;
constexpr double kSteepest = 1.5692199f;  // just under a right angle

float SignOf(float value) { return value >= 0 ? 1 : -1; }
rt::Vector2 ToVector(double x, double y) { return {float(x), float(y)}; }

void Turn(rt::RectTransform& rect, float degrees) {
  rt::Vector3 angles = rect.GetLocalEulerAngles();
  rect.SetLocalEulerAngles({angles.x, angles.y, degrees});
}

void Place(rt::RectTransform& rect, rt::Vector2 position, rt::Vector2 size) {
  rect.SetAnchoredPosition(position);
  rect.SetSizeDelta(size);
}

// Leads from where the rectangle's local position counts to the space of `root`, or of the world when it does not lie
// below that.
rt::Matrix4x4 GetWayToRoot(const rt::RectTransform& rect, const rt::Ref<rt::RectTransform>& root) {
  rt::Matrix4x4 way = rt::Matrix4x4::Identity();
  for (auto up = rect.GetParent(); up && up != root; up = up->GetParent())
    way = rt::Matrix4x4::TRS(up->GetLocalPosition(), up->GetLocalRotation(), up->GetLocalScale()) * way;
  return way;
}

}  // namespace

// The line along which the page is folded.
struct VirtualPaper2DUI::Fold {
  Fold(rt::Vector2 page, rt::Vector2 corner) : width(page.x), height(page.y) {
    double x = std::max(std::min(width / 2 - corner.x, 2 * width), kNearestToEdge);
    double y = std::max(std::min(corner.y + height / 2, 2 * height), kNearestToEdge);
    left = (x * x + y * y) / (2 * x);
    double angle = std::min(std::atan2(x, y), kSteepest);
    cos = std::cos(angle);
    sin = std::sin(angle);
    tan = std::tan(angle);
    up = left * tan;
    degrees = float(angle) * 57.29578f;
  }
  double width, height;  // of the page
  double left, up;       // how far from the lower right corner the line meets the lower and the right edge
  double cos, sin, tan;  // of its angle with the lower edge
  float degrees;
};

void VirtualPaper2DUI::Reset(rt::Vector2 sizeDelta) {
  const float mirror = SignOf(root->GetLossyScale().x);
  const rt::Vector2 page{sizeDelta.x / 2, sizeDelta.y};
  const float diagonal = std::max(sizeDelta.x, sizeDelta.y) / 0.707f;
  Place(*otherMask, {-0.25f * sizeDelta.x, 0}, page);
  Place(*other, {}, page);
  other->SetLocalScale({mirror, 1, 1});
  Place(*otherShadow, {topShadowOffset, 0}, page);
  Place(*root, {0.25f * sizeDelta.x, 0}, page);
  Place(*bottomMask, {}, page);
  Place(*bottom, {}, page);
  Place(*bottomShadow, {-bottomShadowOffset, 0}, page);
  Place(*topMask, {}, {diagonal, diagonal});
  Turn(*topMask, 45);
  Place(*top, {}, page);
  Turn(*top, -45);
  top->SetLocalScale({mirror, 1, 1});
  Place(*topShadow, {-mirror * topShadowOffset, 0}, page);
  topShadow->SetLocalScale({-mirror, 1, 1});
  Place(*backMask, {0, -diagonal}, page);
  Turn(*backMask, 45);
  Place(*back, {}, page);
  back->SetLocalScale({-mirror, -1, 1});
  Place(*backShadow, {}, page);
}

void VirtualPaper2DUI::Update(rt::Vector2 position) {
  const float sx = SignOf(root->GetLossyScale().x), sy = SignOf(root->GetLossyScale().y);
  top->SetLocalScale({sx, sy, 1});
  back->SetLocalScale({-sx, -sy, 1});
  bottom->SetLocalScale({sx, sy, 1});
  topShadow->SetLocalScale({-sx, sy, 1});
  topShadow->SetAnchoredPosition({-sx * topShadowOffset, 0});

  // Not in the world, where a window that is only opening may have no size.
  const rt::Vector3 front = GetWayToRoot(*top, root).MultiplyPoint3x4(top->GetLocalPosition());
  const rt::Vector2 page = root->GetSizeDelta();
  for (const auto& rect : {bottomMask, top, backMask}) rect->SetSizeDelta(page);
  const Fold fold(page, position);
  if (fold.left > fold.width && (fold.left - fold.width) * fold.tan > fold.height) return;
  PlaceMasks(fold);
  PlaceShadows(fold);
  // The picture stays while its mask moves.
  top->SetLocalPosition(GetWayToRoot(*top, root).Inverse().MultiplyPoint3x4(front));
}

// The top mask lies with its lower edge on the fold, and the back mask is the page mirrored at that edge.
void VirtualPaper2DUI::PlaceMasks(const Fold& fold) {
  const auto [w, h, left, up, c, s, t, degrees] = fold;
  const double rest = w - left;
  const double along = std::max(std::min(w, h), (h - up) * s + rest * c + left / c);
  const double across = std::max(left * s, c * h + rest * s);
  Turn(*topMask, degrees);
  Turn(*backMask, degrees);
  Turn(*top, -degrees);
  Place(*topMask,
        ToVector(c * along / 2 + rest * s * s - w / 2 - s * across / 2,
                 s * along / 2 - rest * s * c - h / 2 + c * across / 2),
        ToVector(along, across));
  backMask->SetAnchoredPosition(ToVector(0, (left - w / 2) * s - across / 2 - c * h / 2));
}

void VirtualPaper2DUI::PlaceShadows(const Fold& fold) {
  const auto [w, h, left, up, c, s, t, degrees] = fold;
  const double rest = w - left;
  const double length = std::max(h, (left + (h - up) / t) / c - c * (h - up) / t), half = length / 2;
  const double inset = std::max(-rest * s, 0.0) + topShadowOffset;
  Turn(*backShadow, -90 - degrees);
  Place(*backShadow,
        ToVector(c * half + s * w / 2 + std::max(w / 2 - left, -w / 2) - s * inset,
                 c * w / 2 + h / 2 - c * inset - s * half),
        ToVector(w, length));

  const float sx = SignOf(bottomMask->GetLocalScale().x), sy = SignOf(bottomMask->GetLocalScale().y);
  const double rise = -rest * s * c * sy;
  const double x = rest * (rise >= 0 ? 1 - c * c : 1) - (w / 2 - s * w / 2 - c * half + s * bottomShadowOffset);
  const double y = c * w / 2 + h / 2 - s * half - c * bottomShadowOffset;
  Turn(*bottomShadow, sy * 90 + degrees * sx * sy);
  Place(*bottomShadow, ToVector(x * sx, std::max(0.0, rise) - y * sy), ToVector(w, length));
}

}  // namespace App::Main::TinyModule
