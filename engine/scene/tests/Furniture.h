/*
 * Sample types that cover the kinds of field, base and callback that saved content has to handle:
 * records, enums, lists, a map, abstract and derived objects, shared and nested references. The
 * plain classes carry defaults, so a test can tell an untouched value from a loaded one. Menu,
 * Bell and Cupboard also write down what was called on them or what they saw while loading, and
 * tests read that afterwards.
 */
#pragma once
#include "engine/math/Color.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/AuthoredEvent.h"
#include "engine/scene/content/DataAsset.h"

// Classes with every kind of authored field.
namespace scene_tests {

// The numbers differ from the positions, so mixing the two up shows: Pine is second but has the
// value 7.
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
// Abstract, so a Ref<Handle> can only hold a derived object such as a Knob, and the field's type
// alone does not tell which class to make.
class Handle : public rt::Object {
  RT_OBJECT(Handle)
  virtual void Pull() = 0;
};
class Knob : public Handle {
  RT_OBJECT(Knob)
  void Pull() override {}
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
  // One action for all Finish objects; it stays set until somebody clears it.
  static inline rt::Action<> whenSaved;
  // A shown text wins over colour unless it is empty: with "plain" and "red" colour becomes "red",
  // with "plain" and "" it stays "plain".
  void BeforeSave() override {
    colour = shown.empty() ? colour : shown;
    if (whenSaved) whenSaved();
  }
  void AfterLoad() override { shown = colour; }
};

// Has another one in it, and knows whose it is.
class Doll : public rt::Object {
  // Head and body start as one shared Finish, because body copies the reference in head; head must
  // therefore stay declared before body.
  RT_OBJECT(Doll)
  rt::Ref<Finish> head = rt::New<Finish>(), body = head;
  rt::Ref<rt::SceneObject> owner;
  // Has no object by default: making one here would build dolls within dolls without end.
  rt::Ref<Doll> inner;
};

class Picture : public rt::EngineObject {
  RT_OBJECT(Picture)
  int width = 0;
  rt::Ref<Finish> finish;
};

class Menu : public rt::DataAsset {
  RT_OBJECT(Menu)
  std::string dish = "soup";
  std::vector<std::string> heard;

 private:
  // Notes the dish as it is at this moment, which shows whether the fields were filled before the
  // call.
  void OnEnabled() override { heard.push_back("enabled " + dish); }
  void OnDisabled() override { heard.push_back("disabled"); }
  void OnDestroyed() override { heard.push_back("destroyed"); }
};

class Bell : public rt::Behaviour {
  RT_OBJECT(Bell)
  rt::Ref<rt::AuthoredEvent<>> onRing = rt::New<rt::AuthoredEvent<>>();
  rt::Ref<rt::AuthoredEvent<int>> onCount = rt::New<rt::AuthoredEvent<int>>();
  std::vector<std::string> heard;
  rt::Color colour;
  void Say(std::string text) { heard.push_back(text); }
  void Show(rt::Ref<rt::SceneObject> what) { heard.push_back(what ? what->GetName() : "nothing"); }
  void Add(int number) { heard.push_back("+" + std::to_string(number)); }
  void Ring() { heard.push_back("ring"); }
  void Break() { throw rt::InvalidOperationException("broken"); }
  int GetVolume() const { return 0; }
  // Keeps no number and just notes it: 7 adds "volume 7".
  void SetVolume(int volume) { heard.push_back("volume " + std::to_string(volume)); }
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
  std::vector<rt::Ref<Finish>> samples;
  rt::Ref<Step> first;
  rt::Ref<Handle> handle;
  std::vector<rt::Ref<Step>> steps;
  rt::Ref<Doll> doll;
  rt::OrderedMap<std::string, int> prices;
  int runs = 0;
  std::string seenInAfterLoad;

  void BeforeSave() override {}
  void AfterLoad() override {
    // Records what was ready at this point: a finish showing "red" and a lamp named "Lamp" give
    // "red Lamp", and neither gives "no finish". The finish gets its shown text in its own
    // AfterLoad, so the order of the two calls matters here.
    seenInAfterLoad = (finish ? finish->shown : "no finish") + (lamp ? " " + lamp->GetName() : "");
  }

 private:
  friend class ContentTest;
  int _secret = 0;
};

}  // namespace scene_tests
