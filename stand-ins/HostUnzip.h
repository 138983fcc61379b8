#pragma once
#include "stand-ins/ScriptedHost.h"

namespace rt {

// Lets the host app unpack archives when it is asked by the route "file/unZip". It works on a thread of its own and
// then sends "UnZip_End", or "UnZip_Error" with the reason. The first `failures` orders fail without any work.
void AnswerUnzip(ScriptedHost& host, int failures = 0);

}  // namespace rt
