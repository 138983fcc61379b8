#pragma once
#include "engine/core/Describe.h"
#include "scripting/quilox/variables/VariableRef.h"
#include "scripting/quilox/variables/VariablesUtil.h"

namespace Quillfox::Lib {

// An authored object that draws a value each time it is asked, and keeps the last one in a variable. All draw from the
// engine's source of chance.
//
//   randomizer->Generate();
//   result->SetRawValue(randomizer->GetLastRawValue());
class IValueRandomizer : public virtual IRequireInitialize {
  RT_INTERFACE(IValueRandomizer)
  virtual rt::Box GetLastRawValue() = 0;
  virtual void Generate() = 0;
  // Forgets the earlier draws, where the next one depends on them.
  virtual void Reset() = 0;
};

// Tells authoring tools which classes to offer for a randomizer field. Its text is "BaseTypes=..." or "ValueTypes=...",
// each a list of full type names with commas between them.
extern const rt::Tag RandomizerFilterAttribute;

// Answers for authoring tools whether a randomizer class fits a variable class. With `throws`, a class that is missing
// or of the wrong sort is an ArgumentException; without it the answer is false.
class RandomizerUtil {
 public:
  static const rt::Type& randomizerType() { return IValueRandomizer::StaticType(); }
  // The definitions of IValueRandomizerOf and ItemFromListRandomizerOf.
  static const rt::Type& randomizerGenType();
  static const rt::Type& listRandomizerGenType();

  // Tells whether the randomizer draws the value type of the target, which is a randomizer or a variable class.
  static bool IsValueTypeMatch(const rt::Type* randType, const rt::Type* targetType, bool throws = false);
  // Tells whether the randomizer draws the items of a list variable. A map has no item type.
  static bool IsElementTypeMatch(const rt::Type* randType, const rt::Type* colType, bool throws = false);
};

// Applies the two lists of a RandomizerFilterAttribute to a randomizer class.
struct ValueRandomizerUtil {
  static bool IsValueTypeInFilter(const rt::Type& type, VariablesUtil::Types typeFilter);
  // A generic entry admits all that derives from any instance of its template, another entry only itself.
  static bool IsBaseTypeInFilter(const rt::Type& type, VariablesUtil::Types typeFilter);
};

template <class T>
class IValueRandomizerOf : public virtual IValueRandomizer {
 public:
  // Returns the variable that takes the draws.
  virtual rt::Ref<VariableReferenceBaseOf<T>> GetLastValue() = 0;
  RT_TEMPLATE_RECORD(IValueRandomizerOf, RT_BASES(IValueRandomizer), InstanceOf<T>(&RandomizerUtil::randomizerGenType))
};

}  // namespace Quillfox::Lib
