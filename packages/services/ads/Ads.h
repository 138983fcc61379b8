#pragma once

namespace Kestrum::Nimbo::Product {

// Adverts, which the host app shows.
class Ads {
 public:
  // No banner is left over for the next game.
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::Product
