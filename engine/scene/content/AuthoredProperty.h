#pragma once
#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

// Describes values that content gives to private fields, each as the field's name without its underscore:
//
//   RT_CLASS(Text, RT_BASES(Graphic), RT_AUTHORED(fontSize, FontSize), RT_STORED(isTruncated));

// The field alone.
#define RT_STORED(name) RT_FIELD(_##name).As(#name).Hidden().With(::rt::Serialized)
// The field, and under the same name GetName and SetName for scripts, tracks and authored calls.
#define RT_AUTHORED(name, Name) RT_STORED(name), RT_PROPERTY(Name).As(#name)
