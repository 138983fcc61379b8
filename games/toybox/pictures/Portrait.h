#pragma once
#include "games/toybox/pictures/Canvas.h"

// The last two have dark outlines, as in a colouring book.
enum class Style { Painted, Blank, ColouredIn };

// Draws a Toybox.Figure's file as it is seen from the front, with every part but the rings as a flat oval.
void DrawFigure(Canvas& canvas, const std::string& path, rt::Vector2 origin, float pixelsPerUnit, Style style);
