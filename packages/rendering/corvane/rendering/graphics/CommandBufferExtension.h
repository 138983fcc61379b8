#pragma once
#include "engine/graphics/CommandBuffer.h"

// Draws over a whole target with one large triangle, for shaders that include "Corvane/FullScreen.glsl". `backBuffer`
// says that the bound target is the camera's own; `reverse` turns the triangle's winding round.
namespace Corvane::CommandBufferExtension {

void DrawFullScreen(rt::CommandBuffer& command, const rt::Ref<rt::Material>& material, int pass, bool backBuffer,
                    bool reverse = false);
// Sets the viewport first.
void DrawFullScreen(rt::CommandBuffer& command, rt::Rect viewport, const rt::Ref<rt::Material>& material, int pass,
                    bool backBuffer, bool reverse = false);
// Tells the shader a rectangle, in shares of the target, as "_FSGlobalST". The viewport stays.
void DrawScreen(rt::CommandBuffer& command, rt::Rect rect, const rt::Ref<rt::Material>& material, int pass,
                bool backBuffer, bool reverse = false);
// What sticks out of the buffer by a pixel or more is drawn at its opposite side. Each piece is told its part of the
// whole draw as "_FSLocalST", and its place in the buffer as "_FSGlobalST".
void DrawFullScreenRepeat(rt::CommandBuffer& command, const rt::Ref<rt::Material>& material, int pass,
                          rt::Rect viewport, rt::Vector2 bufferSize, bool backBuffer);
// Draws a cube of size 1, which the shader places by "_CubeToWorld" and "_WorldToCube".
void DrawCube(rt::CommandBuffer& command, const rt::Matrix4x4& localToWorld, const rt::Ref<rt::Material>& material,
              int pass);

// These bind the target as colour and as depth, and keep only the one that they are named after.
void SetColorTarget(rt::CommandBuffer& command, const rt::TargetId& target, bool loaded);
void SetDepthTarget(rt::CommandBuffer& command, const rt::TargetId& target, bool loaded);
void SetViewport(rt::CommandBuffer& command, const rt::Texture& texture);
// Rounds each edge to the nearest pixel, so that rectangles that meet leave no gap.
void SetViewport(rt::CommandBuffer& command, rt::Rect viewport);

}  // namespace Corvane::CommandBufferExtension
