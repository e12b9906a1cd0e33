// Decides which meshes refract the view when they are made of glass.
#pragma once

struct QelMesh;

struct QelGlassBody {
    // Of the ball that the mesh resembles. 0 for panes, boxes and shells, through which one sees
    // nearly straight on: their far sides show behind the near ones.
    float size = 0;
    // From outside one sees the fronts of its triangles, all of the same material.
    bool hidesBacks = false;
};
QelGlassBody QelGetGlassBody(const QelMesh& mesh);
