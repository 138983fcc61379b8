#pragma once
#include "services-2d/configuration/ConfigurationBase.h"

namespace Kestrum::Modules::Configurations {

// Converts to truth values, characters, numbers, date-times and texts; and from texts to versions ("1.2"), colours
// ("#f80", "red"), vectors ("(1, 2.5)") and rectangles ("0,0,100,50").
class DefaultTypeConverter : public rt::Object, public ITypeConverter {
  RT_OBJECT(DefaultTypeConverter)
  bool Support(const rt::Type& type) override;
  rt::Box Convert(const rt::Type& type, const rt::Box& value) override;
};

}  // namespace Kestrum::Modules::Configurations
