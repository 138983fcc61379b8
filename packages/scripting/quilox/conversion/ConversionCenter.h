#pragma once
#include "engine/core/Box.h"
#include "engine/core/Enum.h"
#include "engine/core/Module.h"

namespace Quillfox {

enum class ConversionMode { Implicit = 0, Explicit = 1 };
RT_ENUM(ConversionMode, Implicit, Explicit)

// Turns values of one type into values of another.
class ITypeConverter : public rt::Interface {
 public:
  RT_INTERFACE(ITypeConverter)
  virtual int GetCode() const = 0;
  virtual ConversionMode GetConversionMode() const = 0;
  virtual const rt::Type& GetTypeFrom() const = 0;
  virtual const rt::Type& GetTypeTo() const = 0;
  virtual rt::Box Convert(const rt::Box& from) = 0;
};

// The registry of converters, of the main thread. It keeps none alive: a converter counts while its owner holds it.
class ConversionCenter {
 public:
  static void Register(const rt::Ref<ITypeConverter>& converter);
  // Tells whether a converter is registered for exactly these types and this mode.
  static bool Convertable(const rt::Type& from, const rt::Type& to, ConversionMode mode);
  static void Cleanup();
};

}  // namespace Quillfox
