#pragma once
#include "engine/core/Type.h"

// Which fields are authored: kept in scenes, templates and data assets, and copied with an object. Those are the
// described fields that are not hidden, of numbers, texts, enumerations, records, lists of such, references to engine
// objects, and classes marked Serializable. Everything else is run-time state and starts as the constructor leaves it.
//
//   RT_CLASS(Door, RT_BASES(rt::Behaviour), RT_FIELD(speed), RT_FIELD(_title).Hidden().With(Serialized),
//            RT_FIELD(openCount).With(NotSerialized), RT_FIELD(steps).With(ByReference));
namespace rt {

extern const Tag Serialized;  // also a hidden field, a map or an optional value
extern const Tag NotSerialized;
// The field, or each item of the list, may be absent, and of any class that fits: its name is stored with it.
extern const Tag ByReference;
// On a class, RT_MARK(Serializable): fields of it belong to their owner and are always present after loading.
extern const Tag Serializable;

// Implemented by components, assets and serializable classes that prepare what is stored or work out what follows
// from it. Copying calls both, as saving and loading do. What a field holds is called before its owner.
class ISaveCallbacks : public Interface {
 public:
  RT_INTERFACE(ISaveCallbacks)
  virtual void BeforeSave() = 0;
  virtual void AfterLoad() = 0;
};

}  // namespace rt
