#pragma once
#include <array>

#include "scripting/quilox/variables/VariableRef.h"

// Reads and writes vectors of any size alike, and colours with them.
namespace Quillfox {

// The components of a vector or the channels of a colour. Those that a vector lacks are 0.
using Channels = std::array<float, 4>;

// Returns 2, 3 or 4 for a vector variable, and 0 for any other and for none.
int VectorSizeOf(const rt::Ref<VariableReferenceBase>& variable);
// Returns the value of a vector variable as Require does. Throws NotSupportedException for any other and for none.
Channels ReadVector(const rt::Ref<VariableReferenceBase>& variable, const char* field);
// These take a colour variable as well.
Channels ReadChannels(const rt::Ref<VariableReferenceBase>& variable, const char* field);
void WriteChannels(const rt::Ref<VariableReferenceBase>& variable, const Channels& values);
[[noreturn]] void ThrowUnsupported(const rt::Ref<VariableReferenceBase>& variable);

}  // namespace Quillfox
