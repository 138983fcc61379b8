/*
 * Finds the product type for the host's product id in a table and keeps it for the Is methods;
 * Initialize takes the id from the app config, which must exist by then.
 */
#include "foundation/union/ProductUtils.h"

#include "foundation/union/DidavUrezi.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Kestrum::Zaziv {

rt::OrderedMap<std::string, ProductUtils::KSType> ProductUtils::Products = {
    {"1001", KSType::ks_app},     {"1002", KSType::ks_app},     {"1003", KSType::ks_app},
    {"1004", KSType::ks_app},     {"2001", KSType::ks_world},   {"2002", KSType::ks_world},
    {"3001", KSType::ks_science}, {"3002", KSType::ks_science}, {"3003", KSType::ks_science},
};

void ProductUtils::Initialize() { InitKSType(DidavUrezi::GetAppConfig()->productId); }

void ProductUtils::InitKSType(const std::string& productId) {
  auto found = Products.find(productId);
  // An unlisted id also overwrites an earlier type: with the table above "2001" gives ks_world and
  // "9999" gives unknown.
  Type = found == Products.end() ? KSType::unknown : found->second;
  CrashReport::CrashReportHelper::PrintLog("[UN] Initialized Product Type: " + rt::EnumName(Type));
}

}  // namespace Kestrum::Zaziv
