#pragma once

#include "FbxScene.h"

namespace Samples
{

/// A box around the origin: six quads with normals and one UV set, "map1".
FbxScene::Geometry MakeBox( const std::string& name, const Vector& size );

/// An upright tube of quads that stands on the origin. Its positions come ring after ring, from the ground up.
FbxScene::Geometry MakeTube( const std::string& name, double radius, double height, int sides, int rings );

/// Hills from -1 to 1 on a square of `count` x `count` quads in the xz plane. At its border all is level, at -1.
FbxScene::Geometry MakeGround( const std::string& name, double size, int count );

} // namespace Samples
