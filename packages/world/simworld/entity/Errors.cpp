#include "world/simworld/entity/Errors.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::IError);
RT_CLASS(Kestrum::Nimbo::SimWorld::ExceptionError, RT_BASES(Kestrum::Nimbo::SimWorld::IError));
RT_CLASS(Kestrum::Nimbo::SimWorld::StringError, RT_BASES(Kestrum::Nimbo::SimWorld::IError));

namespace Kestrum::Nimbo::SimWorld {

std::string ExceptionError::ToString() const { return rt::ToText(_ex); }

}  // namespace Kestrum::Nimbo::SimWorld
