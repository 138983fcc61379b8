#pragma once
#include "stand-ins/ScriptedHost.h"

namespace host {

// Answers routes as the app on an ordinary phone does: nobody is logged in, the child is five, a parent is there to pass
// the gate, and of all adverts there are only films that earn a reward.
void GiveUsualAnswers(rt::ScriptedHost& host, const std::string& language);
// From now on every parental gate is passed, or refused, in the frame after it was asked for.
void AnswerParentalGate(rt::ScriptedHost& host, bool isPassed);

}  // namespace host
