// Diagnostic switches: a file with one of these names in the host program's folder turns the switch
// on. Its contents don't matter.
#pragma once

constexpr char kMarkerDisableChunkAllocator[] = "qel_disable_chunk_allocator.txt"; // no effect
constexpr char kMarkerSaveLog[] = "save_qel_log.txt";       // log and failing shaders, to files
constexpr char kMarkerNoGL[] = "no_gl.txt";                 // refuse OpenGL
constexpr char kMarkerDisableVBO[] = "qel_disable_vbo.txt"; // draw without vertex buffers
constexpr char kMarkerDisableMaterialPreview[] = "qel_disable_material_preview.txt";
constexpr char kMarkerDisableShadows[] = "qel_disable_shadows.txt";
constexpr char kMarkerDisableGeometryPreview[] = "qel_disable_geometry_preview.txt";
constexpr char kMarkerDisableOverlays[] = "qel_disable_overlays.txt";
constexpr char kMarkerDumpGL[] = "dump_gl.txt";         // write selected OpenGL passes as images
constexpr char kMarkerDumpRT[] = "dump_rt.txt";         // no effect
constexpr char kMarkerOldShaders[] = "qx6_shaders.txt"; // the Cg surface shaders
constexpr char kMarkerNewShaders[] = "qx7_shaders.txt"; // the GLSL ones; wins
constexpr char kMarkerShowNormals[] = "qel_normals.txt";
constexpr char kMarkerShowShadowBuffers[] = "qel_shadowbuffers.txt";         // no effect
constexpr char kMarkerShowFocalPlane[] = "qel_focal.txt";                    // no effect
constexpr char kMarkerRandomTextureThrow[] = "random_texture_throw.txt";     // 2D uploads fail
constexpr char kMarkerRandom3DTextureThrow[] = "random_3dtexture_throw.txt"; // 3D uploads fail
constexpr char kMarkerDumpMultiPass[] = "dump_mp_xml.txt"; // log every node's picture
constexpr char kMarkerOldParameterization[] =
    "old_parameterization.txt"; // unroll meshes the older way

// Not a marker, but in the same folder: parameters of the volume noise.
constexpr char kNoiseOverrideFile[] = "override_3d_noise.xml";
