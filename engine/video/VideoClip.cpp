#include "engine/video/VideoClip.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::VideoClip, RT_BASES(rt::DataAsset), RT_FIELD(path));
