#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/Text.h"

namespace App::Main {

// Has the text on its object show what the running game calls a key, in the device's language.
class LocalizationText : public rt::Behaviour {
  RT_OBJECT(LocalizationText)
 public:
  const std::string& GetKey() const { return _key; }

 protected:
  void OnCreated() override { _text = GetComponent<rt::Text>(); }
  void OnStarted() override;

 private:
  std::string _key;
  rt::Ref<rt::Text> _text;
};

}  // namespace App::Main
