#pragma once
#include "scripting/quilox/core/Fwd.h"

namespace Quillfox {

// Initialises the variables and option objects in the described fields of `owner`, each under its field's name: those
// of the bases first, then in the order of the description. A field marked WritableAttribute is checked right after.
// Left alone are empty fields, instructions, logic units, and what is marked IgnoreCodeGenerationAttribute.
void InitializeFields(rt::Object& owner, const InitializeContext& ctx, bool onlyEssentials);

// Notes the described fields of `owner` that hold variables, and what reading those variables touches.
void NoteVariables(rt::Object& owner, TickMemory& memory);

// Returns a copy of the object by its described fields, and in it of those objects that `isPart` accepts. All others
// are shared with the original.
rt::Ref<rt::Object> CopyWith(rt::Object& original, bool (*isPart)(const rt::Object*));

// The base of an authored object that only has to initialise its fields, such as the options of an instruction.
class FieldInitializer : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(FieldInitializer)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Returns the context of the last initialisation. What that names owns this object, and is not kept alive by it.
  InitializeContext GetCurrentContext() const { return {_engineObject.Lock(), _errorCollector.Lock(), _name}; }

 private:
  rt::WeakRef<rt::EngineObject> _engineObject;
  rt::WeakRef<IErrorCollector> _errorCollector;
  std::optional<std::string> _name;
};

}  // namespace Quillfox
