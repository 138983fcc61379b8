#pragma once
#include "engine/text/DateTime.h"
#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Nimbo::Product {

// The maker's second event service: named events with a map of their own.
class QastelAnalytics : public rt::Object {
  RT_OBJECT(QastelAnalytics)
 public:
  // What an event has to say: named values, which are sent as texts, or a map, which is sent as it is.
  class CustomMap {
   public:
    CustomMap() = default;
    CustomMap(std::initializer_list<std::pair<std::string, rt::Box>> values);
    template <class T>
    CustomMap(const rt::OrderedMap<std::string, T>& map) : _map(map) {}
    const rt::Box& GetMap() const { return _map; }

   private:
    rt::Box _map;
  };

  void Record(const std::string& eventName, const CustomMap& customMap = {}, const std::string& sectionCode = "",
              const std::string& pageCode = "", const std::string& areaCode = "") {
    RecordMore(eventName, customMap, sectionCode, pageCode, areaCode);
  }
  // Records an event together with when it began and how long it went on. Times that are zero are left out.
  void RecordMore(const std::string& eventName, const CustomMap& customMap, const std::string& sectionCode,
                  const std::string& pageCode, const std::string& areaCode, rt::DateTime createTime = {},
                  rt::TimeSpan playTime = {});
  static uint64_t ToTimeStampMill(const rt::DateTime& time) { return uint64_t(time.ToUnixMilliseconds()); }
};

}  // namespace Kestrum::Nimbo::Product
