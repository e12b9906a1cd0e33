#include <GL/glew.h>
#include <GL/glu.h>
#include <cmath>
#include "host/samples/Studio.h"
#include "host/PngFile.h"
#include "gl/surface/QelCgSurfaceShader.h"
#include "host/ShaderFiles.h"
#include "scene/lights/QelLights.h"
#include "scene/material/QelMaterials.h"
#include "base/QelMemory.h"
#define ASSERT_TRUE(x) if(!(x)) throw 1
#include <EGL/egl.h>
#include <EGL/eglext.h>
static const int N=512;
static Colour checker(float u,float v){ return (int(u*16)+int(v*8))%2? Colour{0.9f,0.3f,0.1f,1}:Colour{0.9f,0.9f,0.8f,1}; }
static Colour waves(float u,float v){ float h=0.5f+0.25f*std::sin(u*62.83f)+0.25f*std::sin(v*37.7f); return {h,h,h,1}; }
static Colour room(float u,float v){ float a=u*6.2832f; float s=std::exp(-200*((u-.6f)*(u-.6f)*4+(v-.25f)*(v-.25f))); Colour c= v<.5f?Colour{.3f+.5f*v,.5f+.3f*v,.9f,1}:Colour{.35f+.1f*std::cos(a),.25f,.2f,1}; for(int i=0;i<3;++i)c[i]+=s; return c; }
static uint32_t tex(int w,int h,Colour(*f)(float,float)){ std::vector<Colour> p; for(int y=0;y<h;++y)for(int x=0;x<w;++x)p.push_back(f((x+.5f)/w,(y+.5f)/h)); uint32_t t; glGenTextures(1,&t); glBindTexture(GL_TEXTURE_2D,t); glTexImage2D(GL_TEXTURE_2D,0,GL_RGBA16F,w,h,0,GL_RGBA,GL_FLOAT,p.data()); glTexParameteri(GL_TEXTURE_2D,GL_TEXTURE_MIN_FILTER,GL_LINEAR); return t; }
static void draw(const Shape& s){ glBegin(GL_TRIANGLES); for(uint32_t i: s.triangles){ if(!s.normals.empty()) glNormal3fv(&s.normals[i].x); if(!s.texCoords.empty()) glTexCoord2fv(&s.texCoords[i].x); if(!s.tangents.empty()){ glMultiTexCoord3fv(GL_TEXTURE2,&s.tangents[i].x); glMultiTexCoord3fv(GL_TEXTURE3,&s.binormals[i].x);} glVertex3fv(&s.positions[i].x);} glEnd(); }
static QelSSEMatrix cur(GLenum n){ QelSSEMatrix m; glGetFloatv(n,m.Data()); return m; }
int main(int c,char**v){
  int mode=c>1?atoi(v[1]):0; bool spot=false; (void)spot;
  bool bump=mode==1, env=mode==2, rough=mode==3, soft=mode!=4;
  Shape ball=MakeBall(1), floor=MakeFloor(12);
  { Studio st; auto m=st.MakeMaterial({.8f,.4f,.2f,1}); m->setParameter("Specular",.5f,.5f,.5f,1.f); float sh=32; m->setParameter("Shininess",sh);
    if(!bump&&!env) m->setParameter("DiffuseTexture", st.Paint(512,256,checker));
    if(bump){ m->setParameter("BumpTexture", st.Paint(256,256,waves)); m->setParameter("Bump Strength",2.0f);}
    if(env){ st.SetReflectedSurroundings(m, st.Paint(512,256,room)); m->setParameter("Reflection",.6f,.6f,.6f,0.f);}
    if(rough) m->setParameter("Roughness Strength",0.3f);
    auto f=st.MakeMaterial({.7f,.7f,.7f,1});
    st.Place(ball,m,{0,1.4f,0}); st.Place(floor,f); st.AddLamp({2,6,3}, soft?.72f:0, {1,.9f,.8f,1}); st.LookFrom({0,4,9},{0,.7f,0},40);
    auto p=st.Photograph(N,N,64); WritePng("/tmp/g2/rt.png",N,N,4,p.data()); }
  EGLDisplay d=eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA,EGL_DEFAULT_DISPLAY,nullptr); eglInitialize(d,0,0); eglBindAPI(EGL_OPENGL_API); eglMakeCurrent(d,EGL_NO_SURFACE,EGL_NO_SURFACE,eglCreateContext(d,EGL_NO_CONFIG_KHR,EGL_NO_CONTEXT,nullptr)); glewInit();
  uint32_t fb,rb[2]; 
  // shadow map
  glMatrixMode(GL_PROJECTION); glLoadIdentity(); gluPerspective(90,1,2,20); QelSSEMatrix lp=cur(GL_PROJECTION_MATRIX); glMatrixMode(GL_MODELVIEW); glLoadIdentity(); gluLookAt(2,6,3,0,0,0,0,1,0); QelSSEMatrix lv=cur(GL_MODELVIEW_MATRIX);
  const int A=2048; QelGLLightShadowMap sm; glGenTextures(1,&sm.atlas); glBindTexture(GL_TEXTURE_2D,sm.atlas); glTexImage2D(GL_TEXTURE_2D,0,GL_DEPTH_COMPONENT24,A,A,0,GL_DEPTH_COMPONENT,GL_FLOAT,0);
  glGenFramebuffers(1,&fb); glBindFramebuffer(GL_FRAMEBUFFER,fb); glFramebufferTexture2D(GL_FRAMEBUFFER,GL_DEPTH_ATTACHMENT,GL_TEXTURE_2D,sm.atlas,0); glDrawBuffer(GL_NONE); glViewport(0,0,A,A); glEnable(GL_DEPTH_TEST); glDepthRange(.003,1); glClear(GL_DEPTH_BUFFER_BIT);
  QelShaderKey ck; ck.program=QelSurfaceProgram::kShadowCaster; auto cs=QelCgSurfaceShader::Generate(ServeShaderFile,ck); QelMaterial mat; QelInitMaterial(&mat); cs->SetMaterial(mat,{}); cs->SetShadowOpacity(1);
  auto both=[&](QelCgSurfaceShader& s,QelSSEMatrix vw,QelSSEMatrix pr,int which){ if(which&1){ s.SetTransforms({vw*QelSSEMatrix::Translation(0,1.4f,0),pr}); s.Bind(); draw(ball);} if(which&2){ s.SetTransforms({vw,pr}); s.Bind(); draw(floor);} };
  both(*cs,lv,lp,3); cs->Unbind(); glDepthRange(0,1);
  sm.faces[0].worldToMap=lp*lv; QelSSEMatrixInvert(lp*lv,&sm.faces[0].mapToWorld,0); sm.faces[0].mapToAtlas=QelSSEMatrix::Identity(); sm.faces[0].bounds={.5f/A,.5f/A,1-.5f/A,1-.5f/A}; sm.width=sm.height=A; sm.mapCount=1; sm.quality=5; sm.tileFraction=1;
  QelLight* l=QelCreateLight(); l->type=kQelLightSpot; l->color={1,.9f,.8f}; l->intensity=1; l->specularOn=1; l->isOn=1; l->falloff=170; l->hotspot=169; l->softness=soft?3:0; QelVector3 P={2,6,3},T={0,0,0}; QelLightSetPositionAndTarget(l,&P,&T); QelGLCachedLight cl=QelCacheLight(*l); cl.sceneDiagonal=12; cl.shadowMap=sm;
  glGenFramebuffers(1,&fb); glBindFramebuffer(GL_FRAMEBUFFER,fb); glGenRenderbuffers(2,rb); for(int i=0;i<2;++i){ glBindRenderbuffer(GL_RENDERBUFFER,rb[i]); glRenderbufferStorage(GL_RENDERBUFFER,i?GL_DEPTH_COMPONENT24:GL_RGBA8,N,N); glFramebufferRenderbuffer(GL_FRAMEBUFFER,i?GL_DEPTH_ATTACHMENT:GL_COLOR_ATTACHMENT0,GL_RENDERBUFFER,rb[i]); }
  glViewport(0,0,N,N); glClearColor(0,0,0,0); glClear(GL_COLOR_BUFFER_BIT|GL_DEPTH_BUFFER_BIT);
  glMatrixMode(GL_PROJECTION); glLoadIdentity(); gluPerspective(40,1,1,50); QelSSEMatrix pr=cur(GL_PROJECTION_MATRIX); glMatrixMode(GL_MODELVIEW); glLoadIdentity(); gluLookAt(0,4,9,0,.7,0,0,1,0); QelSSEMatrix vw=cur(GL_MODELVIEW_MATRIX);
  std::vector<uint8_t> nz(256*256*4); for(auto&x:nz)x=rand()>>8; uint32_t noise; glGenTextures(1,&noise); glBindTexture(GL_TEXTURE_2D,noise); glTexImage2D(GL_TEXTURE_2D,0,GL_RGBA8,256,256,0,GL_RGBA,GL_UNSIGNED_BYTE,nz.data()); glTexParameteri(GL_TEXTURE_2D,GL_TEXTURE_MIN_FILTER,GL_LINEAR);
  for(int w=1;w<=2;++w){ QelShaderKey k; k.lightCount=1; k.lights={0,1,0,true,soft}; if(w==1){ if(!bump&&!env)k.maps[QelDiffuseMap]=true; if(bump)k.maps[QelBumpMap]=true; if(env)k.maps[QelSphereEnvironmentMap]=true; }
    auto s=QelCgSurfaceShader::Generate(ServeShaderFile,k); QelSurfaceView sv; sv.worldToEye=vw; sv.sceneDiagonal=12; s->SetView(sv);
    QelMaterial m; QelInitMaterial(&m); m.ambient={0,0,0}; m.diffuse=w==1?QelVector3{.8f,.4f,.2f}:QelVector3{.7f,.7f,.7f}; m.specular=w==1?QelVector3{.5f,.5f,.5f}:QelVector3{0,0,0}; m.shininess=.5f; m.reflection=w==1&&env?.6f:0; s->SetMaterial(m,{});
    if(rough&&w==1) s->Program().Set(s->Program().Find(QelCgStage::kFragment,"roughness"),.3f,0.f,0.f,0.f);
    QelLightingLook lk; lk.shadowNoise=noise; s->SetLights({&cl,1},lk);
    if(w==1){ if(!bump&&!env) s->SetMap(QelDiffuseMap,tex(512,256,checker),QelSSEMatrix::Identity()); if(bump){ s->SetMap(QelBumpMap,tex(256,256,waves),QelSSEMatrix::Identity()); s->SetBump(256,256,2);} if(env){ QelSurfaceSky sky; QelSSEMatrix inv; QelSSEMatrixInvert(vw,&inv,0); sky.eyeToImage=inv; s->SetSky(sky); s->SetMap(QelSphereEnvironmentMap,tex(512,256,room),QelSSEMatrix::Identity()); } }
    both(*s,vw,pr,w); s->Unbind(); }
  std::vector<uint8_t> px(N*N*4),up; glReadPixels(0,0,N,N,GL_RGBA,GL_UNSIGNED_BYTE,px.data()); for(int y=N-1;y>=0;--y) up.insert(up.end(),&px[y*N*4],&px[y*N*4]+N*4); WritePng("/tmp/g2/gl.png",N,N,4,up.data(),N*4);
}
