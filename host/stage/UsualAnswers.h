#pragma once
#include "stand-ins/ScriptedHost.h"

namespace host {

// Answers routes as the app on an ordinary phone does: nobody is logged in, the child is five, no adverts are at hand,
// and a parent is there to pass the gate.
void GiveUsualAnswers(rt::ScriptedHost& host, const std::string& language);
// From now on every parental gate is passed, or refused, in the frame after it was asked for.
void AnswerParentalGate(rt::ScriptedHost& host, bool isPassed);

}  // namespace host
