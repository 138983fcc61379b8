#pragma once
#include "saving/keelmoor/Serializer.h"

namespace Keelmoor::DefaultImpl {

// What a root record derives from, beside its own base class.
class SerializeRoot : public ISerializeRoot {
  RT_INTERFACE(SerializeRoot)
  rt::Ref<Serializer> GetSerializer() const override { return _serializer; }
  // Is called by the holder.
  void SetSerializer(rt::Ref<Serializer> serializer) { _serializer = std::move(serializer); }

 private:
  rt::Ref<Serializer> _serializer;
};

}  // namespace Keelmoor::DefaultImpl
