/*
 * Links the names that clients pass as strings to the classes behind them. The constructor
 * registers one type record for each class, and no object of these classes is made until a client
 * asks for it by name. Context holds such a factory and asks it for an object of a name and a
 * required kind. To offer another class, give it a record with ZYN_ASSET_TYPE, include its header
 * here and add its line to the list. Without that line, its name gives null.
 */
#include "zyn/context/ObjectFactory.h"

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/backgrounds/EnvironmentMapBackground.h"
#include "zyn/backgrounds/SphereMapBackground.h"
#include "zyn/cameras/CylindricalEnvCamera.h"
#include "zyn/cameras/OrthographicCamera.h"
#include "zyn/cameras/PerspectiveCamera.h"
#include "zyn/cameras/SphericalEnvCamera.h"
#include "zyn/film/FilmBoxFilter1x1.h"
#include "zyn/film/FilmBoxFilter1x1Inc.h"
#include "zyn/film/FilmBoxFilter2Nx2N.h"
#include "zyn/film/FilmBoxFilter2x2.h"
#include "zyn/film/FilmMitchellFilter8x.h"
#include "zyn/film/FilmMitchellFilterNxM.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/lights/BounceLight.h"
#include "zyn/lights/DirectionalLight.h"
#include "zyn/lights/PointLight.h"
#include "zyn/lights/SphericalEnvIBLLight.h"
#include "zyn/lights/SpotLight.h"
#include "zyn/lights/mesh/MeshLight.h"
#include "zyn/rayquery/ClippingPlane.h"
#include "zyn/renderers/DefaultRayTracer.h"
#include "zyn/shaders/QuillmereFaceIDShader.h"
#include "zyn/shaders/QuillmereUnshadedColorShader.h"
#include "zyn/shaders/opengl/CompleteOpenGL.h"
#include "zyn/shaders/opengl/CompleteOpenGLTextured.h"
#include "zyn/shaders/opengl/CompleteOpenGLTexturedBumped.h"
#include "zyn/shaders/uber/QuillmereUberShader.h"
#include "zyn/textures/Texture2DFormats.h"
#include "zyn/transformers/ConstVelocityTransformer.h"
#include "zyn/transformers/QuantumTransformer.h"

namespace ZYN {

// The one list of the classes that clients create by name, a line each.
ObjectFactory::ObjectFactory() {
    // Each staticType() returns a plain AssetType reference, so the addresses have one common type
    // and can stand in one braced list. The list itself is temporary, but the records are static
    // and outlast the factory's pointers to them. The factory's map sorts by name, so the order of
    // the lines doesn't matter, but names must differ: registerType() refuses a name that is
    // taken, and its result isn't looked at here. An abstract class such as BackgroundShader can
    // be found by findType(), yet creating it gives null.
    for (const AssetType* type : {
             &TriangleMesh::staticType(),
             &Texture2D1ub::staticType(),
             &Texture2D2ub::staticType(),
             &Texture2D4ub::staticType(),
             &Texture2D1f::staticType(),
             &Texture2D2f::staticType(),
             &Texture2D4f::staticType(),
             &CompleteOpenGL::staticType(),
             &CompleteOpenGLTextured::staticType(),
             &CompleteOpenGLTexturedBumped::staticType(),
             &QuillmereUberShader::staticType(),
             &QuillmereUnshadedColorShader::staticType(),
             &QuillmereFaceIDShader::staticType(),
             &BackgroundShader::staticType(), // known by name, but abstract
             &ConstantColorBackground::staticType(),
             &EnvironmentMapBackground::staticType(),
             &SphereMapBackground::staticType(),
             &PerspectiveCamera::staticType(),
             &OrthographicCamera::staticType(),
             &SphericalEnvCamera::staticType(),
             &CylindricalEnvCamera::staticType(),
             &MeshLight::staticType(),
             &PointLight::staticType(),
             &DirectionalLight::staticType(),
             &SphericalEnvIBLLight::staticType(),
             &BounceLight::staticType(),
             &SpotLight::staticType(),
             &ClippingPlane::staticType(),
             &FilmBoxFilter1x1::staticType(),
             &FilmBoxFilter1x1Inc::staticType(),
             &FilmBoxFilter2x2::staticType(),
             &FilmBoxFilter2Nx2N::staticType(),
             &FilmMitchellFilter8x::staticType(),
             &FilmMitchellFilterNxM::staticType(),
             &DefaultRayTracer::staticType(),
             &ConstTransformer::staticType(),
             &ConstVelocityTransformer::staticType(),
             &QuantumTransformer::staticType(),
         })
        registerType(*type);
}

} // namespace ZYN
