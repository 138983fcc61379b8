/*
 * Registers the kinds of error, and turns a kept exception into text only when asked.
 */
#include "world/simworld/entity/Errors.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IError);
RT_CLASS(ExceptionError, RT_BASES(IError));
RT_CLASS(StringError, RT_BASES(IError));

std::string ExceptionError::ToString() const { return rt::ToText(_ex); }

}  // namespace Kestrum::Nimbo::SimWorld
