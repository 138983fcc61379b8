#pragma once
#include <string_view>

// The system's classes that have no namespace. To the packers they would look like misspelt ones of the engine.
inline constexpr std::string_view kPlainClasses[] = {
    "BloomRenderer",     "SafeAreaAdaptiveContainer", "SafeAreaContainer", "SafeAreaContainerBase", "TopTipsCanvas",
    "TopTipsTest",
};
