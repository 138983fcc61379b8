#pragma once

namespace host {

// Warns of components that wait for touches and can get none: such a game starts without an error, and nothing happens
// under the finger.
void WarnOfLostTouches();

}  // namespace host
