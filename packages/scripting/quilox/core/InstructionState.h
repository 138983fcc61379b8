#pragma once
#include "engine/core/Enum.h"

namespace Quillfox {

// An Ended instruction begins again when it is evaluated again.
enum class InstructionState { Created, Ready, Evaluating, Ended, ErrorEncountered, Disposed };
RT_ENUM(InstructionState, Created, Ready, Evaluating, Ended, ErrorEncountered, Disposed)

enum class EvalResult { Running, Success, Failed };
RT_ENUM(EvalResult, Running, Success, Failed)

// An Inactivating instruction is ended by its next evaluation.
enum class ActiveStatus { Active, Inactivating, Inactive };
RT_ENUM(ActiveStatus, Active, Inactivating, Inactive)

}  // namespace Quillfox
