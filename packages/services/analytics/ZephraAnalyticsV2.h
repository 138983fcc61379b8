#pragma once
#include <optional>

#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Nimbo::Product {

// The second generation of the maker's first event service: values with codes. Nothing silences it.
class ZephraAnalyticsV2 : public rt::Object {
  RT_OBJECT(ZephraAnalyticsV2)
 public:
  using Text = std::optional<std::string>;

  // Sends an event with these values to the host. Empty values are left out, except `var1`.
  void Record(const Text& var1, const std::string& code1 = "", const std::string& var2 = "",
              const std::string& code2 = "", const std::string& var3 = "");
  void Start(const Text& var1, const std::string& code1, const std::string& var2, const std::string& code2,
             const std::string& var3, bool autoRecordEnterBackground = false);
  void End(const Text& var1, const std::string& code1, const std::string& var2, const std::string& code2,
           const std::string& var3);
};

}  // namespace Kestrum::Nimbo::Product
