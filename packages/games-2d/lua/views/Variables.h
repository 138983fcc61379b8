#pragma once
#include "engine/core/TypeRef.h"
#include "engine/math/Color.h"
#include "engine/math/Shapes.h"
#include "engine/scene/SceneObject.h"

// The named values that authors give to a Lua component in the scene.
namespace Kestrum::Framework::Luas::Views::Variables {

enum class VariableType : int32_t {
  Object,
  SceneObject,
  Component,
  Boolean,
  Integer,
  Float,
  String,
  Color,
  Vector2,
  Vector3,
  Vector4,
  AssetReference,
};
RT_ENUM(VariableType, Object, SceneObject, Component, Boolean, Integer, Float, String, Color, Vector2, Vector3, Vector4,
        AssetReference)

// Names an asset by the id that authoring gave it.
class AssetReference : public rt::Object {
  RT_OBJECT(AssetReference)
  std::string m_AssetGUID;
};

// One value. References to objects lie in `objectValue`, all others as text: in `value` as authors write it ("2.5",
// "true", "Hello you", "1 2 3"), or in `dataValue` as DataConverter does, which tools and older scenes use. What cannot
// be read is logged, and gives the kind's default.
class Variable : public rt::Object {
  RT_OBJECT(Variable)
  virtual std::string GetName() const { return name; }
  virtual void SetName(const std::string& value) { name = value; }
  virtual VariableType GetVariableType() const { return variableType; }
  // What the value is: the class of the object that is stored, or the kind's own type.
  virtual const rt::Type& GetValueType() const;
  virtual rt::Box GetValue() const;
  // Throws InvalidCastException unless the value is exactly of the kind.
  virtual void SetValue(const rt::Box& newValue);
  template <class T>
  T GetValue() const {
    return GetValue().Get<T>();
  }

  std::string name;
  rt::Ref<rt::EngineObject> objectValue;
  std::string value;
  std::string dataValue;
  rt::Ref<AssetReference> r;
  VariableType variableType = VariableType::Object;
};

// Many values of one kind, which can be any but AssetReference.
class KSVariables : public rt::Object {
  RT_OBJECT(KSVariables)
  using Values = std::vector<rt::Box>;
  virtual std::string GetName() const { return name; }
  virtual void SetName(const std::string& value) { name = value; }
  virtual VariableType GetVariableType() const { return variableType; }
  virtual const rt::Type& GetValueType() const;
  virtual Values GetValue() const;
  virtual void SetValue(const Values& newValues);
  template <class T>
  std::vector<T> GetValue() const {
    std::vector<T> result;
    for (const rt::Box& value : GetValue()) result.push_back(value.Get<T>());
    return result;
  }
  int GetSize() const;

  std::string name;
  std::optional<std::vector<rt::Ref<rt::EngineObject>>> objectValues;
  std::optional<std::vector<std::string>> values;  // as authors write them
  std::optional<std::vector<std::string>> dataValues;
  VariableType variableType = VariableType::Object;
};

class VariableArray : public rt::Object {
  RT_OBJECT(VariableArray)
  using List = std::vector<rt::Ref<Variable>>;
  VariableArray(List variables = {}) : variables(std::move(variables)) {}
  operator const List&() const { return variables; }
  const List& GetVariables() const { return variables; }
  const rt::Ref<Variable>& operator[](int index) const;
  // The value of the first entry of that name, or none.
  rt::Box Get(const std::string& name) const;
  template <class T>
  T Get(const std::string& name) const {
    const rt::Box value = Get(name);
    return value.IsEmpty() ? T() : value.Get<T>();
  }

  List variables;
};

class KSVariableses : public rt::Object {
  RT_OBJECT(KSVariableses)
  using List = std::vector<rt::Ref<KSVariables>>;
  KSVariableses(List variables = {}) : kSVariableses(std::move(variables)) {}
  operator const List&() const { return kSVariableses; }
  const List& GetVariables() const { return kSVariableses; }
  const rt::Ref<KSVariables>& operator[](int index) const;
  // The values of the first entry of that name, or none.
  std::optional<KSVariables::Values> Get(const std::string& name) const;

  List kSVariableses;
};

// The text form of values: their bytes, the low ones first, in Base64. Reading never fails: a text that is empty,
// damaged or too short gives zeros, and white for a colour.
class DataConverter {
 public:
  static std::string GetString(bool value);
  static std::string GetString(int32_t value);
  static std::string GetString(float value);
  static std::string GetString(const std::optional<std::string>& value);
  static std::string GetString(const char* value) { return GetString(std::optional<std::string>(value)); }
  static std::string GetString(rt::Color value);
  static std::string GetString(rt::Vector2 value);
  static std::string GetString(rt::Vector3 value);
  static std::string GetString(rt::Vector4 value);
  static std::string GetString(rt::Rect value);
  static std::string GetString(const rt::Ref<AssetReference>& value);

  static bool ToBoolean(const std::string& text);
  static int32_t ToInt32(const std::string& text);
  static float ToSingle(const std::string& text);
  static std::string ToString(const std::string& text);
  static rt::Color ToColor(const std::string& text);
  static rt::Vector2 ToVector2(const std::string& text);
  static rt::Vector3 ToVector3(const std::string& text);
  static rt::Vector4 ToVector4(const std::string& text);
  static rt::Rect ToRect(const std::string& text);
  static rt::Ref<AssetReference> ToAssetReference(const std::string& text);
};

}  // namespace Kestrum::Framework::Luas::Views::Variables
