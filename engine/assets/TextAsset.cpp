#include "engine/assets/TextAsset.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

namespace rt {

RT_CLASS(TextAsset, RT_BASES(EngineObject));

std::string TextAsset::GetText() const {
  return DecodeText(_bytes);
}

}  // namespace rt
