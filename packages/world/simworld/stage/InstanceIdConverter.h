#pragma once
#include "saving/keelmoor/KmIdConverter.h"

namespace Kestrum::Nimbo::SimWorld {

// Names the stored items of entities after their instance ids: 0x1A2B is "1a2b". The world registers it.
class InstanceIdConverter : public Keelmoor::IKmIdConverter<uint32_t> {
  RT_OBJECT(InstanceIdConverter)
  std::string ConvertTo(const uint32_t& value) const override;
  // Returns 0 for an empty text. ArgumentException for a character that is no hexadecimal digit.
  uint32_t ConvertFrom(std::string_view text) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld
