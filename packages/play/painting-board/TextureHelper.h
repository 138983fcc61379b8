#pragma once
#include "engine/graphics/Material.h"

// Counts the pixels of a texture that a material picks out, to learn how much of a picture a child has coloured.
//
// The shader "TinyModule/ComputePixelCount" looks at one pixel of each block of 2 x 2, so a texture that is coloured
// all over counts a quarter of its pixels. A pixel counts when a channel, weighted by `colorFilter`, differs from the
// background by more than the first threshold, and the mask's channel (0 to 3, red to alpha) differs from the invalid
// value by more than the second. That value is 0, or 1 with `inverseMask`. There need not be a mask.
// Where neither has more alpha than the first threshold, source and background are alike, whatever their colours.
//
// All of them wait for the graphics device. A texture with a side of one pixel is an InvalidOperationException.
namespace App::Main::TinyModule::TextureHelper {

using MaterialRef = const rt::Ref<rt::Material>&;
using TextureRef = const rt::Ref<rt::Texture>&;

int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, float invalidMaskValue, rt::Vector2 thresholds);
int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, float invalidMaskValue, float threshold);
int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, bool inverseMask, rt::Vector2 thresholds);
int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, rt::Color colorFilter,
             TextureRef maskTexture, int maskChannel, bool inverseMask, float threshold);
int GetCount(MaterialRef material, TextureRef sourceTexture, rt::Color backgroundColor, TextureRef maskTexture,
             int maskChannel, float threshold);

}  // namespace App::Main::TinyModule::TextureHelper
