#pragma once
#include "engine/core/Box.h"

// What other packages may add to the conversion between JSON and typed values. The first one registered that accepts a
// type or value wins.
namespace Kestrum::Brio {

class KSJsonConversionContext;

// Makes values of a type from what a parsed value holds. Registered in KSJsonParser::ValueConverters.
class IKSJsonValueConverter : public rt::Interface {
  RT_INTERFACE(IKSJsonValueConverter)
  virtual bool Convertable(const rt::Type& targetType) = 0;
  virtual rt::Box Convert(const rt::Type& targetType, const rt::Box& value) = 0;
};

// Stands in for a type while it is read. Registered in KSJsonParser::DeserializeHandlers.
class IKSJsonDeserializeHandler : public rt::Interface {
  RT_INTERFACE(IKSJsonDeserializeHandler)
  virtual bool CanHandle(const rt::Type& type) = 0;
  // The type to use in its place.
  virtual const rt::Type& GetDeserializeType(const rt::Type& type) = 0;
  // What the items of a list are converted to, or the keys and the values of a dictionary.
  virtual std::vector<const rt::Type*> ExtractGenericArgument(const rt::Type& type,
                                                              KSJsonConversionContext& context) = 0;
  virtual rt::Box Instantiate(const rt::Type& type) = 0;
};

// Chooses whose members are written for a value. Registered in KSJsonSerializer::SerializeHandlers.
class IKSJsonSerializerHandler : public rt::Interface {
  RT_INTERFACE(IKSJsonSerializerHandler)
  virtual bool CanHandle(const rt::Box& value) = 0;
  virtual const rt::Type& GetSerializeType(const rt::Box& value) = 0;
};

template <class Handler, class Value>
Handler* FindHandler(const std::vector<rt::Ref<Handler>>& handlers, const Value& value) {
  for (const rt::Ref<Handler>& handler : handlers) {
    if (handler->CanHandle(value)) return handler.Get();
  }
  return nullptr;
}

}  // namespace Kestrum::Brio
