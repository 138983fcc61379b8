/*
 * Registers the type description of IDisposable, with Dispose as its method.
 */
#include "engine/core/Disposable.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::IDisposable, RT_METHOD(Dispose));
