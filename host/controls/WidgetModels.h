// The models of the controls that the editor supplies: handles that a person drags.
#pragma once

#include <array>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelScene.h"

// A few meshes in one scene and display list, ready to be drawn. Stays at its place.
class WidgetModel {
public:
    WidgetModel() = default;
    WidgetModel(const WidgetModel&) = delete;
    WidgetModel& operator=(const WidgetModel&) = delete;

    // A smooth surface over the unit square, as a grid of that many cells.
    using Surface = std::function<QelVector3(float u, float v)>;
    // Each surface of `parts` belongs to the same mesh.
    void AddMesh(const std::string& name, const QelVector3& color,
                 const std::vector<Surface>& parts, int columns, int rows, float transparency = 0);

    QelScene* Scene() { return &fScene; }
    QelDisplayList* DisplayList() { return &fDisplayList; }

private:
    struct Mesh {
        void Add(const Surface& surface, int columns, int rows);

        std::vector<QelVector3> points, normals;
        std::vector<QelVector2> places; // in a texture: that in the unit square
        std::vector<uint32_t> triangles;
        std::vector<QelMeshFace> faces;
        QelMesh record = {};
        QelMaterial material = {};
        QelDLNode node = {};
    };

    std::deque<Mesh> fMeshes;
    std::vector<QelMaterial*> fMaterials;
    QelDLNode fRoot = {};
    QelDisplayList fDisplayList = {};
    QelScene fScene = {};
};

// Arrows, arcs and cubes along the three axes, 256 long.
void BuildAxisModel(WidgetModel* model);

// A glass ball about 300 wide, with a pin towards +z, from where the light comes.
void BuildInfiniteLightModel(WidgetModel* model);

// A ball that shows the surroundings, over a dark core.
void BuildImageBasedLightModel(WidgetModel* model);
