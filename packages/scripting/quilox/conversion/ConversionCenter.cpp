#include "scripting/quilox/conversion/ConversionCenter.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"

namespace Quillfox {

RT_CLASS(ITypeConverter);

namespace {

std::vector<rt::WeakRef<ITypeConverter>> converters;
const rt::StateReset reset(rt::Until::ProcessEnds, &ConversionCenter::Cleanup);
const rt::ModuleRelease release([](const rt::Module& module) {
  // A weak reference keeps the memory of one that is gone, and with it addresses of its module.
  std::erase_if(converters, [&](const auto& entry) { return !entry.Lock() || rt::IsOf(module)(entry.Lock()); });
});

}  // namespace

void ConversionCenter::Register(const rt::Ref<ITypeConverter>& converter) {
  if (!converter) throw rt::ArgumentNullException("converter");
  converters.push_back(converter);
}

bool ConversionCenter::Convertable(const rt::Type& from, const rt::Type& to, ConversionMode mode) {
  return std::ranges::any_of(converters, [&](const rt::WeakRef<ITypeConverter>& entry) {
    rt::Ref<ITypeConverter> converter = entry.Lock();
    return converter && &converter->GetTypeFrom() == &from && &converter->GetTypeTo() == &to &&
           converter->GetConversionMode() == mode;
  });
}

void ConversionCenter::Cleanup() { std::exchange(converters, {}); }

}  // namespace Quillfox
