#include "engine/render/TextMesh.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::TextMesh, RT_BASES(rt::Component), RT_FIELD(text), RT_FIELD(color));
