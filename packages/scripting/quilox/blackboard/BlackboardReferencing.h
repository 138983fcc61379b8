#pragma once
#include "engine/core/Enum.h"
#include "scripting/quilox/blackboard/Blackboard.h"

namespace Quillfox {

// Says which variable of which blackboard a value source is bound to.
struct BlackboardRefInfo {
  RT_RECORD(BlackboardRefInfo)
  enum class Place {
    Scene,     // the blackboard of the owner's scene; where that has none, the current domain's scene blackboard
    LongTerm,  // the current domain's long-term blackboard
    Target,    // the container that targetObject is or carries
    Id,        // the registered blackboard of blackboardId
    Custom,    // for a solver of the application, which may read any of the fields
  };
  RT_NESTED_ENUM(Place, Scene, LongTerm, Target, Id, Custom)

  Place place = Place::Scene;
  rt::Ref<rt::EngineObject> targetObject;
  std::string blackboardId;
  std::string key;    // "name" or "scope/name"
  bool byId = false;  // the key is made of ids, so that it survives renaming
  // The object that the source was initialised for. It is not authored.
  rt::WeakRef<rt::EngineObject> owner;
};

struct BlackboardRefResult {
  rt::Ref<Blackboard> blackboard;  // none when it is not there at present
  std::string key;                 // by name
};

class IBlackboardReferencingSolver : public rt::Interface {
  RT_INTERFACE(IBlackboardReferencingSolver)
  virtual bool CanSolve(const BlackboardRefInfo& refInfo) const = 0;
  virtual BlackboardRefResult Solve(const BlackboardRefInfo& refInfo) = 0;
};

// Solves the references that authors can state: those to every place but Custom.
class BlackboardGUIRefSolver : public rt::Object, public IBlackboardReferencingSolver {
  RT_OBJECT(BlackboardGUIRefSolver)
  bool CanSolve(const BlackboardRefInfo& refInfo) const override;
  BlackboardRefResult Solve(const BlackboardRefInfo& refInfo) override;
};

template <>
inline constexpr const char* kKindName<rt::Ref<Blackboard>> = "Blackboard";
using BlackboardRef = VariableRef<rt::Ref<Blackboard>>;

// Gives the blackboard of the container that it points at. Its initialisation fails when there is no such container.
class BasicBlackboardRefType : public IReferenceTypeOf<rt::Ref<Blackboard>> {
  RT_OBJECT(BasicBlackboardRefType)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  rt::Ref<Blackboard> GetValue() override;
  // Points at the blackboard's root object.
  bool SetValue(const rt::Ref<Blackboard>& blackboard) override;
  void EditorResetValue() override { targetObject = nullptr; }

  rt::Ref<rt::EngineObject> targetObject;
};

}  // namespace Quillfox
