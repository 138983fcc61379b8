#pragma once
#include "scripting/quilox/variables/VariableReferenceBase.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// A member that refers to a script variable, in the form that data packs can hold: its content text, and the engine
// objects that the text refers to by their position.
struct StoredVariable {
  RT_RECORD(StoredVariable)
  RecordText text;
  std::vector<rt::Ref<rt::EngineObject>> objects;

  static StoredVariable Of(const rt::Ref<::Quillfox::VariableReferenceBase>& variable);
  // Returns a new reference, or none where none was stored.
  rt::Ref<::Quillfox::VariableReferenceBase> Read() const;
};

}  // namespace Kestrum::Nimbo::SimWorld
