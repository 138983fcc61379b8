#pragma once
#include "engine/graphics/Image.h"

// Computes the two look-up textures of the subpixel morphological anti-aliasing. Scenes and assets name them as the
// resources "Corvane/MorphologicalArea.png" and "Corvane/MorphologicalSearch.png", which a test holds to these.
//
// An edge runs between a pixel's own row and the other row. It ends where it fades or where an edge crosses it.
namespace Corvane::Rendering::MorphologicalTables {

// Four by four blocks, for what crosses the edge at its start (x) and its end (y): 1 in the other row, plus 2 in the
// own. In a block, x and y are the pixel's distances to those ends, 0 to 32. Red is the share that the pixel takes from
// its neighbour in the other row, and green the share that the neighbour takes from it.
rt::Image MakeArea();

// Decodes one bilinear read of the edges of the next two pixels, in 32nds: x for the crossing edges, y for the edge
// itself. The left half is for walking backwards, the right for forwards. Red is half the number of those pixels that
// belong to the edge, and green is 1 where the walk goes on.
rt::Image MakeSearch();

}  // namespace Corvane::Rendering::MorphologicalTables
