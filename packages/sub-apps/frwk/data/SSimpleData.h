#pragma once
#include "engine/scene/SceneObject.h"
#include "sub-apps/frwk/data/SECSDataItemField.h"

namespace Ferrowick {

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
