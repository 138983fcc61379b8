#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/math/Color.h"
#include "engine/scene/content/DataAsset.h"

namespace App::Main {

struct ColorItem {
  RT_RECORD(ColorItem)
  std::string key;
  rt::Color value = rt::Color::Black();
};
struct CurveItem {
  RT_RECORD(CurveItem)
  std::string key;
  rt::AnimationCurve value;
};

// Colours and curves that authors give names to. The first of a name counts.
class ComplexData : public rt::DataAsset {
  RT_OBJECT(ComplexData)
 public:
  // Black, and 1 throughout, for what is not there; the log then says so.
  rt::Color GetColor(const std::string& key) const;
  rt::AnimationCurve GetCurve(const std::string& key) const;

 private:
  std::vector<ColorItem> _colors;
  std::vector<CurveItem> _curves;
};

}  // namespace App::Main
