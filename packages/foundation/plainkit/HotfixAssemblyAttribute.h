#pragma once

namespace Plainkit {

// The key under which a game's code module may mark itself, among the module's metadata, as loaded at run time.
inline constexpr const char* HotfixAssemblyAttribute = "HotfixAssembly";

}  // namespace Plainkit
