#pragma once
#include <concepts>
#include <optional>

#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Nimbo::Product {

// An outside event service. With toHash an event's or page's name is sent as its MD5.
class UmengAnalytics : public rt::Object {
  RT_OBJECT(UmengAnalytics)
 public:
  using Text = std::optional<std::string>;
  using Data = rt::OrderedMap<std::string, std::string>;

  // Alone, with a description, or with a key and its value.
  void Event(const std::string& name, const Text& str1 = {}, const Text& str2 = {}) { Event(name, false, str1, str2); }
  // The flag must be a bool: a text in its place is the description above.
  void Event(const std::string& eventName, std::same_as<bool> auto toHash, const Text& desc = {},
             const Text& str2 = {}) {
    SendEvent(TryHash(eventName, toHash), desc, str2);
  }
  // Sends one event for each entry of `data`.
  void Event(const std::string& name, const Data& data) { Event(name, false, data); }
  void Event(const std::string& name, std::same_as<bool> auto toHash, const Data& data) {
    for (const auto& [key, value] : data) Event(name, toHash, key, value);
  }

  void EventBegin(const std::string& name, const Text& label = {}, const Text& value = {}) {
    EventBegin(name, false, label, value);
  }
  void EventBegin(const std::string& name, bool toHash, const Text& key, const Text& value);
  void EventEnd(const std::string& name, const Text& label = {}, const Text& value = {}) {
    EventEnd(name, false, label, value);
  }
  void EventEnd(const std::string& eventName, bool toHash, const Text& key, const Text& value);

  void EventDuration(const std::string& name, int32_t milliseconds) { EventDuration(name, false, milliseconds); }
  void EventDuration(const std::string& name, bool toHash, int32_t milliseconds) {
    EventDuration(name, toHash, "null", milliseconds);
  }
  void EventDuration(const std::string& name, bool toHash, const std::string& desc, int32_t duration);

  void PageBegin(const std::string& name, bool toHash = false);
  void PageEnd(const std::string& name, bool toHash = false);

  static std::string TryHash(const std::string& text, bool toHash);
  // Waits for the host's answer.
  std::string GetAgeString();

 private:
  void SendEvent(const std::string& name, const Text& desc, const Text& str2);
};

}  // namespace Kestrum::Nimbo::Product
