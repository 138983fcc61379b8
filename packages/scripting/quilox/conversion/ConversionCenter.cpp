#include "scripting/quilox/conversion/ConversionCenter.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

RT_CLASS(Quillfox::ITypeConverter);

namespace Quillfox {
namespace {

std::vector<rt::WeakRef<ITypeConverter>> converters;
const rt::StateReset reset(&ConversionCenter::Cleanup);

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

void ConversionCenter::ForgetModule(const rt::Module& module) {
  std::erase_if(converters, [&](const rt::WeakRef<ITypeConverter>& entry) {
    rt::Ref<ITypeConverter> converter = entry.Lock();
    return !converter || &converter.GetObject()->GetType().GetModule() == &module;
  });
}

void ConversionCenter::Cleanup() { std::exchange(converters, {}); }

}  // namespace Quillfox
