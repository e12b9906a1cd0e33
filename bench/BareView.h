// The yardstick for the interactive view: OpenGL and nothing else. Each mesh has its buffers, each
// material its texture, and one program lights every pixel with all lights.
#pragma once

#include <GL/glew.h>

#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLWalk.h"

class BareView {
public:
    BareView(const QelDisplayList& list, int width, int height)
        : fWidth(width), fHeight(height), fPixels(size_t(width) * height) {
        QelGLLoadFunctions();
        MakeFrame();
        std::vector<QelVector3> lights;
        for (const QelDLNode* node : QelDLWalk(list.rootNode)) {
            if (node->nodetype == QelDLLightNode) {
                const QelMatrix& m = node->matrix;
                lights.push_back({m.m[8], m.m[9], m.m[10]});
            } else if (node->nodetype == QelDLGeometryNode && node->mesh->faces > 1) {
                AddMesh(*node->mesh);
            }
        }
        MakeProgram(lights);
        for (const QelMaterial* material : list.materials)
            AddMaterial(*material);
    }

    void Draw(const QelMatrix& cameraToWorld) {
        fContext.makeCurrent();
        glBindFramebuffer(GL_FRAMEBUFFER, fFrame);
        glViewport(0, 0, fWidth, fHeight);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glEnable(GL_DEPTH_TEST);
        glUseProgram(fProgram);
        const QelSSEMatrix toEye =
            Inverse(QelSSEMatrix(cameraToWorld)).value_or(QelSSEMatrix::Identity());
        const float slope = 0.1f * std::tan(float(M_PI) / 12);
        const float aspect = float(fWidth) / float(fHeight);
        const auto projection =
            PerspectiveProjection({-slope * aspect, slope * aspect, -slope, slope, 0.1f, 100});
        for (const Mesh& mesh : fMeshes) {
            const Material& material = fMaterials[size_t(mesh.material)];
            glUniformMatrix4fv(fToEye, 1, GL_FALSE, toEye.Data());
            glUniformMatrix4fv(fToClip, 1, GL_FALSE, (*projection * toEye).Data());
            glUniform4fv(fColor, 1, &material.color.x);
            if (material.texture) glBindTexture(GL_TEXTURE_2D, material.texture);
            glBindVertexArray(mesh.array);
            glDrawElements(GL_TRIANGLES, mesh.count, GL_UNSIGNED_INT, nullptr);
        }
        glReadPixels(0, 0, fWidth, fHeight, GL_BGRA, GL_UNSIGNED_BYTE, fPixels.data());
    }

private:
    struct Mesh {
        GLuint array;
        GLsizei count;
        int material;
    };
    struct Material {
        float4 color; // w: whether there is a texture
        GLuint texture;
    };

    void MakeFrame() {
        glGenFramebuffers(1, &fFrame);
        glBindFramebuffer(GL_FRAMEBUFFER, fFrame);
        const auto attach = [&](GLenum format, GLenum place) {
            GLuint buffer = 0;
            glGenRenderbuffers(1, &buffer);
            glBindRenderbuffer(GL_RENDERBUFFER, buffer);
            glRenderbufferStorage(GL_RENDERBUFFER, format, fWidth, fHeight);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, buffer);
        };
        attach(GL_RGBA8, GL_COLOR_ATTACHMENT0);
        attach(GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT);
    }

    void AddMesh(const QelMesh& mesh) {
        GLuint array = 0, buffers[4];
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
        glGenBuffers(4, buffers);
        const auto add = [&](GLuint place, GLint components, const void* data, int count) {
            const GLsizeiptr bytes = GLsizeiptr(4) * components * count;
            glBindBuffer(GL_ARRAY_BUFFER, buffers[place]);
            glBufferData(GL_ARRAY_BUFFER, bytes, data, GL_STATIC_DRAW);
            glVertexAttribPointer(place, components, GL_FLOAT, GL_FALSE, 0, nullptr);
            glEnableVertexAttribArray(place);
        };
        add(0, 3, mesh.vertex, mesh.vertices);
        add(1, 3, mesh.normal, mesh.normals);
        add(2, 2, mesh.texture, mesh.textures);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[3]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(12) * mesh.triangles, mesh.triangle,
                     GL_STATIC_DRAW);
        fMeshes.push_back({array, 3 * mesh.triangles, int(mesh.face[0].materialID)});
    }

    void AddMaterial(const QelMaterial& material) {
        Material own = {{material.diffuse.x, material.diffuse.y, material.diffuse.z, 0}, 0};
        if (material.maps[QelDiffuseMap].map[0]) {
            constexpr int kSide = 512;
            own.color.w = 1;
            const std::vector<uint32_t> texels(size_t{kSide} * kSide, 0xFF8040C0);
            glGenTextures(1, &own.texture);
            glBindTexture(GL_TEXTURE_2D, own.texture);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kSide, kSide, 0, GL_BGRA, GL_UNSIGNED_BYTE,
                         texels.data());
            glGenerateMipmap(GL_TEXTURE_2D);
        }
        fMaterials.push_back(own);
    }

    void MakeProgram(const std::vector<QelVector3>& lights) {
        const std::string count = std::to_string(lights.size());
        const std::string vertex = R"(#version 130
            in vec3 place; in vec3 normal; in vec2 uv;
            out vec3 eyePlace; out vec3 eyeNormal; out vec2 onMap;
            uniform mat4 toEye; uniform mat4 toClip;
            void main() {
                gl_Position = toClip * vec4(place, 1.0);
                eyePlace = (toEye * vec4(place, 1.0)).xyz;
                eyeNormal = mat3(toEye) * normal;
                onMap = uv;
            })";
        const std::string fragment = "#version 130\n#define COUNT " + count + R"(
            in vec3 eyePlace; in vec3 eyeNormal; in vec2 onMap;
            uniform vec4 color; uniform sampler2D image; uniform vec3 lights[COUNT];
            uniform mat4 toEye;
            out vec4 result;
            void main() {
                vec3 normal = normalize(eyeNormal), view = normalize(-eyePlace);
                vec3 own = color.rgb;
                if (color.w > 0.5) own = texture(image, onMap).rgb;
                vec3 sum = 0.1 * own;
                for (int i = 0; i < COUNT; ++i) {
                    vec3 toLight = normalize(mat3(toEye) * lights[i]);
                    float cosine = dot(normal, toLight);
                    if (cosine <= 0.0) continue;
                    float shine = max(dot(normal, normalize(toLight + view)), 0.0);
                    sum += (own * cosine + 0.2 * pow(shine, 30.0)) / float(COUNT);
                }
                result = vec4(sum, 1.0);
            })";
        fProgram = glCreateProgram();
        for (const auto& [type, text] :
             {std::pair{GL_VERTEX_SHADER, &vertex}, std::pair{GL_FRAGMENT_SHADER, &fragment}}) {
            const GLuint shader = glCreateShader(GLenum(type));
            const char* source = text->c_str();
            glShaderSource(shader, 1, &source, nullptr);
            glCompileShader(shader);
            glAttachShader(fProgram, shader);
        }
        glBindAttribLocation(fProgram, 0, "place");
        glBindAttribLocation(fProgram, 1, "normal");
        glBindAttribLocation(fProgram, 2, "uv");
        glLinkProgram(fProgram);
        glUseProgram(fProgram);
        fToEye = glGetUniformLocation(fProgram, "toEye");
        fToClip = glGetUniformLocation(fProgram, "toClip");
        fColor = glGetUniformLocation(fProgram, "color");
        glUniform3fv(glGetUniformLocation(fProgram, "lights"), GLsizei(lights.size()),
                     &lights.data()->x);
    }

    const QelGLOffscreenContext fContext;
    const int fWidth, fHeight;
    std::vector<uint32_t> fPixels;
    GLuint fFrame = 0, fProgram = 0;
    GLint fToEye = -1, fToClip = -1, fColor = -1;
    std::vector<Mesh> fMeshes;
    std::vector<Material> fMaterials;
};
