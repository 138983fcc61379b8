#pragma once
#include "engine/scene/SceneObject.h"
#include "sub-apps/frwk/data/InjectCache.h"
#include "sub-apps/frwk/data/SECSDataItemField.h"

namespace Ferrowick {

// The authored values of one component.
struct SECSDataItem {
  RT_RECORD(SECSDataItem)
  std::string typeName;  // the component's class, by full or short name
  std::string compName;  // the component's own name, or nothing
  std::vector<SECSDataItemField> fields;
  rt::OrderedMap<std::string, rt::Box> FieldCache;
  bool _inited = false;

  // Works the values out, once.
  void InitCache();
  // Complains of fields that the class does not have.
  void CheckFieldNames(const std::vector<std::string>& names) const;
};

// Carries what authors have set for the components of the entity that stands for its scene object.
class SECSData : public rt::Component {
  RT_OBJECT(SECSData)
 public:
  std::vector<SECSDataItem> entries;

  // What fits a component of that class and name. A component without a name takes the first of its class.
  SECSDataItem* GetData(const std::string& typeFullName, const std::string& name);
  // Writes those values into the fields of the same names; an InvalidCastException for the first that does not fit.
  void WriteInto(rt::Object& component, const std::string& name);

 protected:
  void OnCreated() override;
  void Rest(bool forGood) override;

 private:
  void Write(const rt::Type::Found& field, rt::Object& component, const rt::Box& value);
};

// Values by key that authors have put on a scene object, for whoever asks.
class SSimpleData : public rt::Component {
  RT_OBJECT(SSimpleData)
 public:
  std::vector<SECSDataItemField> fields;

  rt::Box GetValue(const std::string& key);
  // Reads the fields once more.
  void ReInit();

 protected:
  void OnCreated() override;
  void Rest(bool forGood) override;

 private:
  rt::OrderedMap<std::string, rt::Box> _cache;
  bool _inited = false;
};

}  // namespace Ferrowick
