// The only file that includes CGAL.
//
// Inserts the points, then the edges of the ring. The inside is found by walking in from the
// outside: crossing an edge that the ring uses an odd number of times changes sides. Holes that a
// bridge joins to the outline therefore stay open.
#include "math/shapes/QelConstrainedDelaunay.h"

#include <CGAL/Constrained_Delaunay_triangulation_2.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Spatial_sort_traits_adapter_2.h>
#include <CGAL/Triangulation_face_base_with_info_2.h>
#include <CGAL/Triangulation_vertex_base_with_info_2.h>
#include <CGAL/property_map.h>
#include <CGAL/spatial_sort.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <type_traits>
#include <utility>

namespace {

struct FaceInfo {
    bool onRing[3] = {}; // by the vertex opposite the edge: the ring runs along it an odd number of
                         // times
    bool visited = false;
    bool inside = false;
};

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Vertex = CGAL::Triangulation_vertex_base_with_info_2<int32_t, Kernel>;
using Face =
    CGAL::Triangulation_face_base_with_info_2<FaceInfo, Kernel,
                                              CGAL::Constrained_triangulation_face_base_2<Kernel>>;
using Triangulation = CGAL::Constrained_Delaunay_triangulation_2<
    Kernel, CGAL::Triangulation_data_structure_2<Vertex, Face>,
    CGAL::No_constraint_intersection_requiring_constructions_tag>;
using VertexHandle = Triangulation::Vertex_handle;
using FaceHandle = Triangulation::Face_handle;

constexpr char kNoTriangle[] = "The points don't span a triangle";

// As long as all points lie on a line, each insertion walks along it. So the first three don't.
void BeginWithTriangle(std::span<const Kernel::Point_2> places, std::vector<size_t>* order) {
    const Kernel::Point_2& first = places[order->front()];
    const auto distanceTo = [&](size_t i) { return CGAL::squared_distance(first, places[i]); };
    const auto farthest = std::ranges::max_element(*order, {}, distanceTo);
    std::iter_swap(order->begin() + 1, farthest);
    const Kernel::Point_2& second = places[(*order)[1]];
    const auto isBeside = [&](size_t i) { return !CGAL::collinear(first, second, places[i]); };
    const auto third = std::ranges::find_if(*order, isBeside);
    if (third == order->end()) throw TriangleFailure{kNoTriangle};
    std::iter_swap(order->begin() + 2, third);
}

// Points that coincide share the vertex and the index of the first one. Those of a large ring are
// inserted in an order that jumps about: in its own, each point on a straight side would change all
// triangles of the side.
std::vector<VertexHandle> InsertPoints(Triangulation* triangulation,
                                       std::span<const QelPoint2D> points) {
    std::vector<Kernel::Point_2> places;
    for (const QelPoint2D& point : points)
        places.emplace_back(point.x, point.y);
    std::vector<size_t> order(points.size());
    std::iota(order.begin(), order.end(), size_t(0));
    constexpr size_t kLargeRing = 1000;
    if (points.size() >= kLargeRing) {
        const auto placeOf = CGAL::make_property_map(std::as_const(places));
        using Traits = CGAL::Spatial_sort_traits_adapter_2<Kernel, std::decay_t<decltype(placeOf)>>;
        CGAL::spatial_sort(order.begin(), order.end(), Traits(placeOf));
        BeginWithTriangle(places, &order);
    }

    std::vector<VertexHandle> vertices(points.size());
    FaceHandle near;
    for (const size_t i : order) {
        const size_t known = triangulation->number_of_vertices();
        vertices[i] = triangulation->insert(places[i], near);
        near = vertices[i]->face();
        int32_t& index = vertices[i]->info();
        const bool isNew = triangulation->number_of_vertices() > known;
        index = isNew ? int32_t(i) : std::min(index, int32_t(i));
    }
    return vertices;
}

// False if an edge would cross an earlier one; it is left out then.
bool InsertRing(Triangulation* triangulation, const std::vector<VertexHandle>& vertices) {
    bool complete = true;
    for (size_t i = 0; i < vertices.size(); ++i) {
        const VertexHandle from = vertices[i], to = vertices[(i + 1) % vertices.size()];
        try {
            if (from != to) triangulation->insert_constraint(from, to);
        } catch (const Triangulation::Intersection_of_constraints_exception&) {
            complete = false;
        }
    }
    return complete;
}

void MarkRing(const Triangulation& triangulation, const std::vector<VertexHandle>& vertices) {
    VertexHandle from = vertices.back();
    for (const VertexHandle to : vertices) {
        while (from != to) { // an edge that runs through other points consists of several
            VertexHandle next;
            FaceHandle face;
            int opposite;
            if (!triangulation.includes_edge(from, to, next, face, opposite))
                throw TriangleFailure{"An edge of the polygon is missing"};
            const FaceHandle neighbour = face->neighbor(opposite);
            face->info().onRing[opposite] ^= true;
            neighbour->info().onRing[neighbour->index(face)] ^= true;
            from = next;
        }
    }
}

void MarkInside(const Triangulation& triangulation) {
    std::vector<FaceHandle> open = {triangulation.infinite_face()};
    open.back()->info().visited = true;
    while (!open.empty()) {
        const FaceHandle face = open.back();
        open.pop_back();
        for (int i = 0; i < 3; ++i) {
            FaceInfo& next = face->neighbor(i)->info();
            if (next.visited) continue;
            next.visited = true;
            next.inside = face->info().inside != face->info().onRing[i];
            open.push_back(face->neighbor(i));
        }
    }
}

std::vector<std::array<int32_t, 3>> SortedTriangles(const Triangulation& triangulation,
                                                    bool insideOnly) {
    std::vector<std::array<int32_t, 3>> triangles;
    for (const FaceHandle face : triangulation.finite_face_handles()) {
        if (insideOnly && !face->info().inside) continue;
        std::array<int32_t, 3> corners;
        for (int i = 0; i < 3; ++i)
            corners[i] = face->vertex(i)->info();
        std::rotate(corners.begin(), std::min_element(corners.begin(), corners.end()),
                    corners.end());
        triangles.push_back(corners);
    }
    std::sort(triangles.begin(), triangles.end());
    return triangles;
}

} // namespace

bool QelConstrainedDelaunay(std::span<const QelPoint2D> points, QelTriangulatedArea area,
                            int maxTriangles, std::vector<int32_t>* triangles) try {
    triangles->clear();
    Triangulation triangulation;
    const std::vector<VertexHandle> vertices = InsertPoints(&triangulation, points);
    if (triangulation.dimension() < 2) throw TriangleFailure{kNoTriangle};

    const bool insideOnly = area == QelTriangulatedArea::InsideRing;
    if (area != QelTriangulatedArea::Hull && !InsertRing(&triangulation, vertices) && insideOnly)
        return false;
    if (insideOnly) {
        MarkRing(triangulation, vertices);
        MarkInside(triangulation);
    }

    const std::vector<std::array<int32_t, 3>> sorted = SortedTriangles(triangulation, insideOnly);
    if (static_cast<int64_t>(sorted.size()) > maxTriangles)
        throw TriangleFailure{"Max Triangle Count exceeded"};
    for (const std::array<int32_t, 3>& corners : sorted)
        triangles->insert(triangles->end(), corners.begin(), corners.end());
    return true;
} catch (const CGAL::Failure_exception& failure) {
    throw TriangleFailure{failure.what()};
}
