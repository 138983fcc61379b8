/*
 * Describes IRawWrapper to the runtime; the wrapper templates carry their own descriptions.
 */
#include "foundation/plainkit/JsonWrappers.h"

RT_CLASS(Plainkit::IRawWrapper);
