#pragma once
#include <map>
#include <optional>

#include "engine/core/Enum.h"
#include "engine/core/Object.h"
#include "engine/math/Vector.h"

namespace Kestrum::Nimbo::SimpleAnim {

// Values of Size are factors of the object's own scale.
enum class SimpleAnimationProps { Position, Rotation, Scale, Alpha, Size };
RT_ENUM(SimpleAnimationProps, Position, Rotation, Scale, Alpha, Size)
enum class SimpleAnimationPropValType { Vector3, Float, Int, String };
RT_ENUM(SimpleAnimationPropValType, Vector3, Float, Int, String)

// A variable that value texts can name. With a key such as "@hit" it is the event "hit", and the value is its frame.
struct SimpleAnimationDataPair {
  RT_RECORD(SimpleAnimationDataPair)
  std::string key;
  float value = 0;
};
using Variables = std::vector<SimpleAnimationDataPair>;

struct SimpleAnimationFrame {
  RT_RECORD(SimpleAnimationFrame)
  std::string rawValue;  // one expression, or three joined by "|"
  int frameIndex = 0;
  // These shape the easing from the previous key and to the next.
  rt::Vector2 curveHandleLeft{-0.5f, 0}, curveHandleRight{0.5f, 0};
};

// The keys of one property, by rising frame.
struct SimpleAnimationFrameList {
  RT_RECORD(SimpleAnimationFrameList)
  SimpleAnimationProps propName = SimpleAnimationProps::Position;
  std::vector<SimpleAnimationFrame> Items;
};

// One key-frame animation. Its JSON has the names of the fields:
//
//   {"guid": "1", "name": "Hop", "length": 0.5, "varList": [{"key": "h", "value": 2}, {"key": "@top", "value": 6}],
//    "frames": [{"propName": "Position", "Items": [{"frameIndex": 0, "rawValue": "0|0|0"},
//                                                  {"frameIndex": 6, "rawValue": "0|h * 2|0"}]}]}
class SimpleAnimationData : public rt::Object {
  RT_OBJECT(SimpleAnimationData)
  // No identity is made up, whatever the flag says.
  explicit SimpleAnimationData(bool generateGuid = false) {}

  std::optional<std::string> guid, name;
  float length = 1;  // seconds
  int frameRate = 24;
  std::optional<std::string> modifyToken;  // for authoring tools, as are the two flags
  Variables varList;
  std::vector<SimpleAnimationFrameList> frames;
  bool isChanged = false, isRemote = false;

  int GetFramesTotal() const;
  static bool IsEmpty(const rt::Ref<SimpleAnimationData>& data) { return data.IsNull(); }
  static rt::Ref<SimpleAnimationData> DeepClone(const rt::Ref<SimpleAnimationData>& data);
  rt::Ref<SimpleAnimationData> DeepClone() { return DeepClone(this); }
};

// The easing from one key to the next: x is the share of the time, y that of the way.
using EasingSamples = std::vector<rt::Vector2>;
// By property, then by the frame of the earlier key.
using CurveMap = std::map<SimpleAnimationProps, std::map<int, EasingSamples>>;

struct SimpleAnimationDataCache {
  CurveMap curveCache;
};

}  // namespace Kestrum::Nimbo::SimpleAnim
