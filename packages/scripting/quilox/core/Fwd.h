#pragma once
#include <optional>
#include <string>

#include "engine/core/EngineObject.h"
#include "foundation/plainkit/IDestroyable.h"

// What the packages of the visual scripting know of each other without including each other.
namespace rt {
class SceneObject;
}

namespace Quillfox {

class Blackboard;
class Error;
class IBasicLogicUnit;
class Instruction;
class TickMemory;
class VariableReferenceBase;

// Takes the error records of whatever was initialised under it.
class IErrorCollector : public virtual Plainkit::IDestroyable {
  RT_INTERFACE(IErrorCollector)
  virtual rt::Ref<Plainkit::SimpleEventOf<rt::Ref<Error>>> GetOnErrorPushed() const = 0;
  // The stored records, the oldest first. The list is good until the next call of the collector.
  virtual const std::vector<rt::Ref<Error>>& GetErrors() const = 0;
  virtual void PushError(rt::Ref<Error> err) = 0;
  // Drops the records of that source, and those whose source is gone.
  virtual void Resolve(rt::Object* errorSource) = 0;
};

class IErrorCollectorOwner : public rt::Interface {
  RT_INTERFACE(IErrorCollectorOwner)
  virtual rt::Ref<IErrorCollector> GetErrorCollector() const = 0;
};

class IPossibleErrorSource : public rt::Interface {
  RT_INTERFACE(IPossibleErrorSource)
  virtual rt::Ref<IErrorCollector> GetErrorCollector() const = 0;
  // Returns the last record that arose in this source, or none.
  virtual rt::Ref<Error> GetError() const = 0;
};

// Handed down a tree of units, instructions and variables while it is initialised. Whoever keeps its engine object
// keeps a WeakRef, since that object owns the tree.
struct InitializeContext {
  rt::Ref<rt::EngineObject> EngineObject;
  rt::Ref<IErrorCollector> ErrorCollector;
  std::optional<std::string> OptionalName;  // The name of the field that is being initialised.

  InitializeContext WithName(std::optional<std::string> name) const {
    return {EngineObject, ErrorCollector, std::move(name)};
  }
  bool IsValid() const { return EngineObject && ErrorCollector; }
  // Yields the engine object if it is a scene object, or the one that carries it, and tells whether that is alive.
  bool TryGetSceneObject(rt::Ref<rt::SceneObject>& sceneObject) const;
};

class IRequireInitialize : public rt::Interface {
  RT_INTERFACE(IRequireInitialize)
  // With `onlyEssentials`, what only a running script needs is left out: subscriptions and registrations.
  virtual void Initialize(const InitializeContext& ctx, bool onlyEssentials) = 0;
};

struct ReInitializeOptions {
  bool Force = false;
};

class IReInitialize : public rt::Interface {
  RT_INTERFACE(IReInitialize)
  virtual void ReInitialize(ReInitializeOptions options) = 0;
};

// A logic unit or a blackboard, as its registry sees it.
class IIdObject : public rt::Interface {
  RT_INTERFACE(IIdObject)
  virtual const std::string& GetId() const = 0;
  virtual const std::string& GetName() const = 0;
  virtual bool GetIsIdRandomized() const = 0;
  virtual bool GetAllowDuplicateId() const = 0;
};

// A variable reference, as error records and instructions see it. VariableReferenceBase implements it.
class IVariableReference : public rt::Interface {
  RT_INTERFACE(IVariableReference)
  // Returns the class of its value source, or null when it has none.
  virtual const rt::Type* GetSourceType() const = 0;
  // Throws VariableInvalidException when the reference is valid and read-only.
  virtual void CheckWritable() const = 0;
  virtual void NoteTickMemory(TickMemory& memory) const {}
};

// Something authored that can be fired, and tells when it was.
class ITrigger : public virtual IRequireInitialize {
  RT_INTERFACE(ITrigger)
  virtual rt::Ref<Plainkit::SimpleEvent> GetOnTriggered() const = 0;
  virtual void Trigger() = 0;
};

// A component that has to ready its object before scripts use it. Until then it holds back those on the object and
// below it that begin by themselves, and lets them begin after that (BaseLogicContainer::LetBegin).
class IHoldsScriptsBack : public rt::Interface {
  RT_INTERFACE(IHoldsScriptsBack)
  virtual bool GetHoldsScriptsBack() const = 0;
};

// Draws helping lines while an authoring tool has its object selected. The running app never calls it.
class IDrawGizmosSelected : public rt::Interface {
  RT_INTERFACE(IDrawGizmosSelected)
  virtual void OnDrawGizmosSelected() = 0;
};

}  // namespace Quillfox
