#include "engine/assets/TextAsset.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

RT_CLASS(rt::TextAsset, RT_BASES(rt::EngineObject));

namespace rt {

std::string TextAsset::GetText() const {
  return DecodeText(_bytes);
}

}  // namespace rt
