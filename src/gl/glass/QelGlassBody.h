// Decides which meshes refract the view when they are made of glass.
#pragma once

struct QelMesh;

// The size of the ball that the mesh resembles. 0 for panes, boxes and shells, through which one
// sees nearly straight on: their far sides show behind the near ones.
float QelGetGlassBodySize(const QelMesh& mesh);
