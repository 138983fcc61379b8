#pragma once
#include "engine/math/Color.h"
#include "engine/scene/Authored.h"
#include "engine/scene/Behaviour.h"

// Classes with every kind of authored field.
namespace scene_tests {

enum class Wood { Oak = 3, Pine = 7 };
RT_ENUM(Wood, Oak, Pine)

struct Drawer {
  RT_RECORD(Drawer)
  std::string label;
  int depth = 2;
  rt::Ref<rt::SceneObject> content;
};

class Step : public rt::Object {
  RT_OBJECT(Step)
  float seconds = 1;
};
class Say : public Step {
  RT_OBJECT(Say)
  std::string text;
};

// Belongs to its field.
class Finish : public rt::Object, public rt::ISaveCallbacks {
  RT_OBJECT(Finish)
  std::string colour = "plain";
  std::string shown;
  void BeforeSave() override { colour = shown.empty() ? colour : shown; }
  void AfterLoad() override { shown = colour; }
};

class Picture : public rt::EngineObject {
  RT_OBJECT(Picture)
  int width = 0;
  rt::Ref<Finish> finish;
};

class Cupboard : public rt::Behaviour, public rt::ISaveCallbacks {
  RT_OBJECT(Cupboard)
  int count = 4;
  double weight = 0.5;
  std::string title = "cupboard";
  Wood wood = Wood::Oak;
  rt::Vector3 size;
  rt::Color colour;
  std::vector<int> numbers{1, 2};
  std::vector<rt::Vector2> points;
  std::vector<uint8_t> bytes;
  std::vector<Drawer> drawers;
  rt::Ref<rt::SceneObject> lamp;
  rt::Ref<Cupboard> neighbour;
  rt::Ref<Picture> picture;
  rt::Ref<Finish> finish;
  rt::Ref<Step> first;
  std::vector<rt::Ref<Step>> steps;
  rt::OrderedMap<std::string, int> prices;
  int runs = 0;
  std::string seenInAfterLoad;

  void BeforeSave() override {}
  void AfterLoad() override {
    seenInAfterLoad = (finish ? finish->shown : "no finish") + (lamp ? " " + lamp->GetName() : "");
  }

 private:
  friend class ContentTest;
  int _secret = 0;
};

}  // namespace scene_tests
