#pragma once
#include <functional>

namespace Kestrum::Nimbo::SimWorld::Test::FileOperations {

// Has the function called before each operation with which this program changes a file, on the thread that does it.
void OnNext(std::function<void()> call);

}  // namespace Kestrum::Nimbo::SimWorld::Test::FileOperations
