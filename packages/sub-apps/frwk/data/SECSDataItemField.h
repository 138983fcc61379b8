#pragma once
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/EngineObject.h"

namespace Ferrowick {

enum class FieldType {
  Int,
  Float,
  Bool,
  String,
  Vector2,
  Vector3,
  Vector4,
  Object,
  IntArray,
  FloatArray,
  BoolArray,
  StringArray,
  Vector2Array,
  Vector3Array,
  Vector4Array,
  ObjectArray,
  Color,
  ColorArray,
};
RT_ENUM(FieldType, Int, Float, Bool, String, Vector2, Vector3, Vector4, Object, IntArray, FloatArray, BoolArray,
        StringArray, Vector2Array, Vector3Array, Vector4Array, ObjectArray, Color, ColorArray)

// A value that authors have set for a field: as text, or as a reference to an engine object.
struct SECSDataItemField {
  RT_RECORD(SECSDataItemField)
  static constexpr char COMMA = ',';  // between the numbers of vectors and colours

  std::string fieldName;
  FieldType type = FieldType::Int;
  std::string value;
  std::vector<std::string> valueArr;
  rt::Ref<rt::EngineObject> objRef;
  std::vector<rt::Ref<rt::EngineObject>> objRefArr;

  // The value itself; arrays are vectors, those of bools of uint8_t. What cannot be read is logged and gives zero.
  static rt::Box ConvertVal(const SECSDataItemField& field);
  // Returns the values of all fields by name. The first field of a name counts, others are logged.
  static rt::OrderedMap<std::string, rt::Box> ConvertAll(const std::vector<SECSDataItemField>& fields);
};

}  // namespace Ferrowick
