#include "gl/shaders/QelGLProgram.h"

#include <utility>

#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelGLSL.h"

QelGLProgram::QelGLProgram(std::string vertexText, std::string fragmentText)
    : fVertexText(std::move(vertexText)), fFragmentText(std::move(fragmentText)) {}

bool QelGLProgram::Prepare() {
    if (!fProgram) fProgram = QelGLSLCreateProgram(fVertexText.c_str(), fFragmentText.c_str());
    return fProgram && *fProgram != kQelGLNoObject;
}

void QelGLProgram::Release() {
    if (fProgram) QelGLSLDeleteProgram(&*fProgram);
    fProgram.reset();
}
