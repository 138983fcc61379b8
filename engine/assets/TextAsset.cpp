#include "engine/assets/TextAsset.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"

RT_CLASS(rt::TextAsset, RT_BASES(rt::EngineObject));

namespace rt {

std::string TextAsset::GetText() const {
  return DecodeText({reinterpret_cast<const char*>(_bytes.data()), _bytes.size()});
}

}  // namespace rt
