#include "services/ads/Ads.h"

#include "services/zqv/request/Request.h"

namespace Kestrum::Nimbo::Product {

void Ads::ClearEverything() { ::ZQV::Request::Route("kestrum://ad/removeBanner"); }

}  // namespace Kestrum::Nimbo::Product
