#include "gl/draw/QelGLVertexBuffer.h"

#include <GL/glew.h>

#include <algorithm>
#include <utility>

#include "base/QelFormat.h"
#include "base/QelLog.h"
#include "gl/draw/QelGLDrawTotals.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelMaterialBinder.h"
#include "math/QelVector.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshReport.h"
#include "scene/skin/QelPosedMesh.h"

QelGLVertexBuffer::QelGLVertexBuffer(QelGLMeshBlocks* blocks) : fBlocks(blocks) {}
QelGLVertexBuffer::~QelGLVertexBuffer() = default;

QelGLVertexBuffer::Source QelGLVertexBuffer::SourceOf(const QelMesh& mesh) {
    return {{mesh.vertex, mesh.normal, mesh.texture, mesh.tangent, mesh.binormal, mesh.attribute,
             mesh.triangle, mesh.face},
            {mesh.vertices, mesh.normals, mesh.textures, mesh.tangents, mesh.binormals,
             mesh.attributes, mesh.triangles, mesh.faces}};
}

size_t QelGLVertexBuffer::Update(const QelMesh& mesh, const QelDLNode* node, int materialCount,
                                 std::span<const QelVector4> repairColors) {
    const bool repairView = !repairColors.empty();
    const Source source = SourceOf(mesh);
    if (repairView != fRepairView || source != fSource) Invalidate();
    if (materialCount != fMaterialCount) InvalidateFaces();
    if (fStreamsValid && fFacesValid) return 0;
    fRepairView = repairView;
    fMaterialCount = materialCount;
    fSource = source;

    std::vector<uint32_t> sortedBefore = std::exchange(fSorted, {});
    const std::span before = std::exchange(fIndices, {});
    BuildIndices(mesh, node, materialCount);
    const bool withStreams = !fStreamsValid;
    fStreamsValid = fFacesValid = true;
    if (!withStreams && std::ranges::equal(fIndices, before)) {
        fSorted.swap(sortedBefore);
        fIndices = before; // the stream looks at these
        return 0;
    }
    fOwn.triangles.Set(fIndices.data(), fIndices.size() / 3);
    if (withStreams) {
        QelReportIncompleteMesh(mesh);
        BuildRepairColors(mesh, repairColors);
        SetStreams(mesh, node);
    }
    return Upload(withStreams);
}

void QelGLVertexBuffer::BuildIndices(const QelMesh& mesh, const QelDLNode* node,
                                     int materialCount) {
    fRuns.clear();
    if (!mesh.face || materialCount < 1) return;

    // A counting sort by material, so that each needs one draw call whatever the order of faces.
    struct Piece {
        int material;
        std::span<const QelTriangleRanges::Corners> triangles;
    };
    const QelTriangleRanges ranges(mesh);
    std::vector<Piece> pieces;
    std::vector<size_t> starts(size_t(materialCount) + 1);
    bool isReported = false; // one wrong face of a mesh tells enough
    for (int32_t f = 0; f < mesh.faces; ++f) {
        const std::span triangles = ranges.TrianglesOf(f);
        if (triangles.empty()) continue;
        const int material = std::max(mesh.face[f].materialID, 0);
        if (material >= materialCount && !std::exchange(isReported, true))
            QelLogPrint(
                "ERROR: Face #%d in mesh '%s' has bad material ID (%d). Total material count = "
                "%d\n",
                f, mesh.name, material, materialCount);
        if (material < materialCount && QelDLIsMeshFaceVisible(mesh, f, node)) {
            Piece* last = pieces.empty() ? nullptr : &pieces.back();
            if (last && last->material == material &&
                last->triangles.data() + last->triangles.size() == triangles.data())
                last->triangles = {last->triangles.data(),
                                   last->triangles.size() + triangles.size()};
            else
                pieces.push_back({material, triangles});
            starts[size_t(material) + 1] += triangles.size();
        }
    }
    for (size_t m = 1; m < starts.size(); ++m) {
        if (starts[m]) fRuns.push_back({int(m) - 1, starts[m - 1], starts[m]});
        starts[m] += starts[m - 1];
    }
    const auto isUsable = [&](uint32_t vertex) { return QelMeshHasVertex(mesh, vertex); };
    if (pieces.size() == 1 && ranges.AreOfMesh()) {
        const std::span whole(pieces[0].triangles.front().data(), 3 * pieces[0].triangles.size());
        if (std::ranges::all_of(whole, isUsable)) {
            fIndices = whole;
            return;
        }
    }
    fSorted.resize(3 * starts.back());
    for (const Piece& piece : pieces) {
        std::copy_n(piece.triangles.front().data(), 3 * piece.triangles.size(),
                    fSorted.data() + 3 * starts[size_t(piece.material)]);
        starts[size_t(piece.material)] += piece.triangles.size();
    }
    // An index outside the arrays would make the driver read foreign memory, so its triangle isn't
    // drawn.
    for (size_t t = 0; t < fSorted.size(); t += 3)
        if (!std::all_of(&fSorted[t], &fSorted[t] + 3, isUsable))
            fSorted[t] = fSorted[t + 1] = fSorted[t + 2] = 0;
    fIndices = fSorted;
}

void QelGLVertexBuffer::BuildRepairColors(const QelMesh& mesh,
                                          std::span<const QelVector4> repairColors) {
    fColors.clear();
    if (repairColors.empty() || mesh.vertices < 1) return;
    fColors.resize(3 * size_t(mesh.vertices));
    if (!mesh.attribute) return;
    const size_t count = size_t(std::min(mesh.vertices, mesh.attributes));
    for (size_t v = 0; v < count; ++v) {
        // The kind of repair is the sixteenth part of the first component.
        const float kind = mesh.attribute[v].x * 16;
        if (!(kind >= 0 && kind < float(repairColors.size()))) continue;
        const QelVector4& color = repairColors[size_t(kind)];
        for (int channel = 0; channel < 3; ++channel)
            fColors[3 * v + size_t(channel)] =
                uint8_t(std::clamp(color[channel] * 255, 0.0f, 255.0f));
    }
}

void QelGLVertexBuffer::SetStreams(const QelMesh& mesh, const QelDLNode* node) {
    fPosed = std::make_unique<QelPosedMesh>(mesh, node);
    const struct {
        const void* data;
        size_t count;
    } sources[] = {
        {fPosed->places.data(), fPosed->places.size()},
        {fPosed->normals.data(), fPosed->normals.size()},
        {mesh.texture, size_t(std::max(mesh.textures, 0))},
        {fPosed->tangents.data(), fPosed->tangents.size()},
        {fPosed->binormals.data(), fPosed->binormals.size()},
        {fColors.data(), fColors.size() / 3},
    };
    const size_t vertices = size_t(std::max(mesh.vertices, 0));
    for (size_t i = 0; i < std::size(sources); ++i) // a shorter one would be read past its end
        fOwn.attributes[i].Set(sources[i].count >= vertices ? sources[i].data : nullptr, vertices);
}

void QelGLVertexBuffer::StayInMemory(bool staysInMemory) {
    if (staysInMemory != fStaysInMemory) Invalidate();
    fStaysInMemory = staysInMemory;
}

size_t QelGLVertexBuffer::Upload(bool withStreams) {
    if (fStaysInMemory) {
        fPlace = {};
        fOwn.ReleaseGPUBuffers();
        return 0;
    }
    size_t needed = fOwn.triangles.Size();
    if (withStreams)
        for (const QelGLVertexAttributeStreamState& stream : fOwn.attributes)
            needed += stream.Size();
    QelLogPrint("Total VRAM needed: %s bytes\n", QelFormatWithThousands(needed));
    try {
        if (fBlocks && fBlocks->Put(fOwn, withStreams, &fPlace))
            fOwn.ReleaseGPUBuffers();
        else
            fOwn.UploadToGPU(withStreams || !fOwn.attributes[0].IsUploaded());
        return needed;
    } catch (const ExceptionOGL&) {
        QelLogPrint(
            ">>>ERROR!!! : Exception got thrown while caching VBO's, VBO's will not be used!\n");
        fPlace = {};
        fOwn.ReleaseGPUBuffers();
        return 0;
    }
}

void QelGLVertexBuffer::Draw(QelMaterialBinder& materials) const {
    if (!fOwn.attributes[0].HasData()) return;
    Streams().Bind();
    for (const MaterialRun& run : fRuns) {
        if (!materials.Bind(run.material)) continue;
        if (materials.WantsFaceNormals())
            DrawFlat(fIndices.subspan(3 * run.first, 3 * run.count));
        else
            DrawRun(run.first, run.count);
    }
    Streams().Unbind();
}

void QelGLVertexBuffer::DrawAll() const {
    if (!fOwn.attributes[0].HasData()) return;
    Streams().Bind();
    DrawRun(0, fIndices.size() / 3);
    Streams().Unbind();
}

void QelGLVertexBuffer::DrawRun(size_t first, size_t count) const {
    Streams().triangles.DrawTriangles(fPlace.triangles.first + first, count, fPlace.vertices.first);
}

void QelGLVertexBuffer::DrawPrimitives(uint32_t primitive,
                                       std::span<const uint32_t> indices) const {
    if (!fOwn.attributes[0].HasData() || indices.empty()) return;
    const QelGLStreams& streams = Streams();
    streams.Bind();
    streams.triangles.Unbind();
    if (fPlace.vertices.first)
        glDrawElementsBaseVertex(primitive, GLsizei(indices.size()), GL_UNSIGNED_INT,
                                 indices.data(), GLint(fPlace.vertices.first));
    else
        glDrawElements(primitive, GLsizei(indices.size()), GL_UNSIGNED_INT, indices.data());
    if (primitive == GL_TRIANGLES) gQelGLDrawTotals.memoryTriangles += indices.size() / 3;
    streams.triangles.Bind();
    streams.Unbind();
    QelGLErrorCheckpoint();
}

void QelGLVertexBuffer::DrawTriangles(std::span<const uint32_t> indices,
                                      const QelMaterialBinder& materials) const {
    if (!materials.WantsFaceNormals()) return DrawPrimitives(GL_TRIANGLES, indices);
    if (!fOwn.attributes[0].HasData()) return;
    Streams().Bind();
    DrawFlat(indices);
    Streams().Unbind();
}

void QelGLVertexBuffer::DrawFlat(std::span<const uint32_t> indices) const {
    const auto places = fPosed->places, normals = fPosed->normals;
    const bool hasNormals = fOwn.attributes[1].HasData();
    Streams().attributes[1].Unbind();
    glBegin(GL_TRIANGLES);
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        const uint32_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        QelVector3 normal = Normalized(Cross(places[b] - places[a], places[c] - places[a]));
        if (hasNormals && Dot(normal, normals[a] + normals[b] + normals[c]) < 0) normal = -normal;
        glNormal3fv(&normal.x);
        for (const uint32_t corner : {a, b, c})
            glArrayElement(GLint(fPlace.vertices.first + corner));
    }
    glEnd();
    Streams().attributes[1].Bind();
    gQelGLDrawTotals.memoryTriangles += indices.size() / 3;
    QelGLErrorCheckpoint();
}
