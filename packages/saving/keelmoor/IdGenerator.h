#pragma once
#include <string>

#include "engine/core/Type.h"

namespace Keelmoor {

// Names new records.
class IIdGenerator : public rt::Object {
  RT_LOCAL_OBJECT(IIdGenerator)
  virtual std::string GetId() = 0;
};

namespace DefaultImpl {

// Gives 8 hexadecimal digits. All instances share one counter, which starts from the clock; an id comes again only
// after 2^32 others.
class DefaultIdGenerator : public IIdGenerator {
  RT_LOCAL_OBJECT(DefaultIdGenerator, IIdGenerator)
  static rt::Ref<DefaultIdGenerator> GetDefault();
  std::string GetId() override;
};

}  // namespace DefaultImpl
}  // namespace Keelmoor
