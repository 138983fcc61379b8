/*
 * Declares the records that the tests save and load, with short helpers around the serializer.
 * Many defaults differ from zero and null, which lets a test tell a member that was kept from one
 * that was reset by reading. IPart is the union through which records of different classes are
 * stored in one list. Write and Read go through the static type T, and ErrorOf turns an exception
 * into text that can be compared.
 */
#pragma once
#include "engine/math/Vector.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Transform.h"
#include "engine/text/DateTime.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

// Records like those of the world, and bytes as text.
namespace Sample {

using Text = std::optional<std::string>;
template <class T>
using List = std::optional<std::vector<T>>;

class IPart : public rt::Interface {
 public:
  RT_INTERFACE(IPart)
};

class SelfSlotIOConf : public rt::Object, public IPart {
  RT_OBJECT(SelfSlotIOConf)
};

// A loaded record with missing members shows index 0 and a null ioConf, while an untouched one
// shows -1 and a SelfSlotIOConf.
class SlotConf : public rt::Object {
  RT_OBJECT(SlotConf)
  rt::Ref<IPart> ioConf = rt::New<SelfSlotIOConf>();
  rt::Ref<IPart> popper;
  int index = -1;
  int notSaved = 7;
};

class SlotGroupConf : public rt::Object, public IPart {
  RT_OBJECT(SlotGroupConf)
  List<rt::Ref<SlotConf>> slots;
};

class Property : public rt::Object, public IPart {
  RT_OBJECT(Property)
  Text name;
};
template <class T>
class ValueProperty : public Property {
 public:
  Text variableId;
  List<rt::Ref<IPart>> actionsOnChange = std::vector<rt::Ref<IPart>>();
  // The fields are registered inside the template, so every instantiation has the slots 10 and 20.
  RT_TEMPLATE_OBJECT(ValueProperty, RT_BASES(Property), STOWBIN_FIELD(10, variableId),
                     STOWBIN_FIELD(20, actionsOnChange))
};
class FloatProperty : public ValueProperty<float> {
  RT_OBJECT(FloatProperty)
};
// offActions is initialized from onActions, which must therefore be declared first. Both start as
// empty lists, not null.
class BoolProperty : public ValueProperty<bool> {
  RT_OBJECT(BoolProperty)
  List<rt::Ref<IPart>> onActions = std::vector<rt::Ref<IPart>>(), offActions = onActions;
};
class TriggerProperty : public Property {
  RT_OBJECT(TriggerProperty)
  List<rt::Ref<IPart>> actionsOnTrigger = std::vector<rt::Ref<IPart>>();
};
// Has a tag but no binary form.
class ToggleProperty : public BoolProperty {
  RT_OBJECT(ToggleProperty)
};

// Holds references to scene objects, which take no bytes outside a context; of planes just the
// count is saved then.
class Planes : public rt::Object, public IPart {
  RT_OBJECT(Planes)
  std::vector<rt::Ref<rt::Transform>> planes;
  rt::Ref<rt::SceneObject> target;
};

enum class ChildKind : uint8_t { Slot, Preset };
RT_ENUM(ChildKind, Slot, Preset)
struct ParentData {
  RT_RECORD(ParentData)
  int slot = 0;
  ChildKind kind = ChildKind::Slot;
};
struct BagPointer {
  RT_RECORD(BagPointer)
  Text id;
  bool unique = false;
  // Reading a shorter form gives 0 and not this 5.
  int hash = 5;
};
struct Identity {
  RT_RECORD(Identity)
  Text id, variant = "default";
};
class Numbers : public rt::Object {
  RT_OBJECT(Numbers)
  std::vector<uint32_t> items;
};

// One member of every kind.
class Everything : public rt::Object, public IPart {
  RT_OBJECT(Everything)
  static rt::Ref<Everything> Filled();
  bool flag = false;
  int16_t small = 0;
  int64_t large = 0;
  double real = 0;
  rt::Vector3 position;
  rt::DateTime moment;
  ParentData parent;
  std::string text;
  BagPointer bag;
  std::vector<Identity> identities;
  std::optional<rt::OrderedMap<std::string, bool>> switches;
  rt::OrderedMap<int, rt::Box> others;
  std::vector<std::vector<float>> rows;
  // The length is fixed, so data with another count than 2 is refused.
  std::array<Text, 2> pair;
  rt::Ref<Numbers> shared;
  // Can hold nulls, other classes and further Everything records, which makes nesting possible.
  std::vector<rt::Ref<IPart>> parts;
};

// "01 FF 00*3" is 01 FF 00 00 00.
std::vector<uint8_t> Bytes(std::string_view hex);

// T decides whether a tag is written: a Ref<Everything> has none, while the same object as a
// Ref<IPart> starts with FA E8 03.
template <class T>
std::vector<uint8_t> Write(const T& value) {
  return Stowbin::StowbinSerializer::Serialize(value);
}
template <class T>
T Read(std::string_view hex) {
  return Stowbin::StowbinSerializer::Deserialize<T>(Bytes(hex));
}
// "Type: message" of what the call throws, or "".
template <class F>
std::string ErrorOf(F call) {
  // Exceptions that do not derive from rt::Exception pass through to the caller.
  try {
    call();
  } catch (const rt::Exception& error) {
    return std::string(error.GetTypeName()) + ": " + error.GetMessage();
  }
  return "";
}

}  // namespace Sample
