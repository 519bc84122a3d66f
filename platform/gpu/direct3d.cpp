/*
 * Draws one textured mesh through OpenGL behind a small Direct3D 8 interface, without a window.
 * Open finds an EGL display of the wanted kind and creates a context with the objects that later
 * calls refill. The setters leave the texture, the mesh, the shader and its constants in the
 * device, and Draw combines them, renders into a texture and reads the pixels back. Each call that
 * uses OpenGL makes the context current through a Current object and releases it on return.
 */
#include "platform/gpu/direct3d.h"

#define GL_GLEXT_PROTOTYPES
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>
#include <GL/glext.h>

#include <array>
#include <cstring>
#include <string>

namespace {

// Must agree with the size of c in the vertex shader.
constexpr int kConstants = 16;

// The caller's shader body is put between this and kVertexEnd. It reads c, v0 and v1 and leaves
// the position in oPos; the inner braces give its own variables a scope of their own.
constexpr char kVertexStart[] = R"(#version 120
uniform vec4 c[16];
uniform vec2 pixel;
attribute vec4 v0;
attribute vec2 v1;
varying vec2 texel;
void main() {
    vec4 oPos;
    {
)";
// OpenGL has its first row at the bottom and a pixel's centre half a pixel further.
constexpr char kVertexEnd[] = R"(
    }
    texel = v1;
    gl_Position = vec4(oPos.x + pixel.x * oPos.w, -oPos.y + pixel.y * oPos.w, oPos.zw);
}
)";
constexpr char kFragment[] = R"(#version 120
uniform sampler2D picture;
varying vec2 texel;
void main() { gl_FragColor = texture2D(picture, texel); }
)";

template <class Function>
Function Extension(const char* name) {
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

// The display of a device that is a graphics card, or of the one that draws on the processor.
EGLDisplay FindDisplay(Direct3DKind kind) {
    const auto queryDevices = Extension<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    const auto queryDevice = Extension<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    const auto getDisplay = Extension<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    std::array<EGLDeviceEXT, 16> devices;
    EGLint count = 0;
    if (!queryDevices || !queryDevice || !getDisplay || !queryDevices(devices.size(), devices.data(), &count))
        return EGL_NO_DISPLAY;
    for (int i = 0; i < count; ++i) {
        const char* extensions = queryDevice(devices[i], EGL_EXTENSIONS);
        // A device that reports no extensions counts as a graphics card.
        const bool software = extensions && std::strstr(extensions, "EGL_MESA_device_software");
        if (software != (kind == Direct3DKind::Processor))
            continue;
        const EGLDisplay display = getDisplay(EGL_PLATFORM_DEVICE_EXT, devices[i], nullptr);
        // A display that cannot be initialized is passed over for the next device that matches.
        if (display != EGL_NO_DISPLAY && eglInitialize(display, nullptr, nullptr))
            return display;
    }
    return EGL_NO_DISPLAY;
}

class Device : public IDirect3DDevice8 {
public:
    // Runs after a failed Open too, hence the checks. The display stays initialized: EGL returns
    // the same one for the same device, and ending it would take the contexts of other Device
    // objects along.
    ~Device() override {
        // What the context holds goes with it.
        if (surface_ != EGL_NO_SURFACE)
            eglDestroySurface(display_, surface_);
        if (context_ != EGL_NO_CONTEXT)
            eglDestroyContext(display_, context_);
    }

    bool Open(Direct3DKind kind) {
        display_ = FindDisplay(kind);
        if (display_ == EGL_NO_DISPLAY)
            return false;
        const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT,
                                 EGL_NONE};
        // The surface serves just to make the context current; Draw renders into a texture of its
        // own.
        const EGLint size[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};
        // The bound API is a state of the thread and decides what kind of context is created, so
        // the caller's choice is put back below.
        const EGLenum before = eglQueryAPI();
        EGLConfig config;
        EGLint count = 0;
        if (eglBindAPI(EGL_OPENGL_API) && eglChooseConfig(display_, wanted, &config, 1, &count) &&
            count > 0) {
            surface_ = eglCreatePbufferSurface(display_, config, size);
            // A driver may end the process when the card is reset or has no memory left, unless it was asked
            // to report that. Not every driver can be asked.
            const EGLint reporting[] = {EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY,
                                        EGL_LOSE_CONTEXT_ON_RESET, EGL_NONE};
            context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, reporting);
            // Resets can be queried only if the context was created to report them. After the
            // plain second attempt resetStatus_ stays null, and Draw leaves the query out.
            if (context_ != EGL_NO_CONTEXT)
                resetStatus_ = Extension<PFNGLGETGRAPHICSRESETSTATUSARBPROC>("glGetGraphicsResetStatusARB");
            else
                context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, nullptr);
        }
        eglBindAPI(before);
        if (surface_ == EGL_NO_SURFACE || context_ == EGL_NO_CONTEXT)
            return false;
        const Current current(*this);
        if (!current.Good())
            return false;
        GLint side = 0;
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &side);
        caps_ = {side, side};
        glGenTextures(1, &texture_);
        glGenTextures(1, &target_);
        glGenFramebuffers(1, &frame_);
        glGenBuffers(1, &vertices_);
        glGenBuffers(1, &indices_);
        // OpenGL keeps an error until it is read, so one query covers the calls before it.
        return glGetError() == GL_NO_ERROR;
    }

    D3DCAPS8 GetDeviceCaps() const override { return caps_; }

    // The picture must hold width times height pixels, since OpenGL reads that many.
    bool SetTexture(const Direct3DPicture& picture) override {
        const Current current(*this);
        return current.Good() && Fill(texture_, picture.width, picture.height, picture.pixels.data());
    }

    bool SetMesh(const std::vector<Direct3DVertex>& vertices, const std::vector<uint16_t>& indices) override {
        const Current current(*this);
        if (!current.Good())
            return false;
        glBindBuffer(GL_ARRAY_BUFFER, vertices_);
        // OpenGL copies the data, so the caller's vectors may go afterwards. Draw needs the number
        // of indices again, which is why it is kept.
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Direct3DVertex)), vertices.data(),
                     GL_STATIC_DRAW);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * sizeof(uint16_t)), indices.data(),
                     GL_STATIC_DRAW);
        indexCount_ = GLsizei(indices.size());
        return glGetError() == GL_NO_ERROR;
    }

    bool SetVertexShader(std::string_view body) override {
        const Current current(*this);
        if (!current.Good())
            return false;
        // The old program goes first, so after a failure there is no earlier shader to fall back
        // on.
        if (program_)
            glDeleteProgram(program_);
        program_ = glCreateProgram();
        const std::string vertex = kVertexStart + std::string(body) + kVertexEnd;
        Attach(GL_VERTEX_SHADER, vertex.c_str());
        Attach(GL_FRAGMENT_SHADER, kFragment);
        // Locations take effect when the program is linked, so they are bound before that. Draw
        // feeds the vertices to the same numbers.
        glBindAttribLocation(program_, 0, "v0");
        glBindAttribLocation(program_, 1, "v1");
        glLinkProgram(program_);
        GLint linked = GL_FALSE;
        glGetProgramiv(program_, GL_LINK_STATUS, &linked);
        // Attach does not look at compile errors; a shader that failed to compile makes the
        // linking fail.
        return linked == GL_TRUE && glGetError() == GL_NO_ERROR;
    }

    // Only stores the values, which needs no context. They reach the shader at the next Draw and
    // outlast a change of shader. The index must lie between 0 and 15.
    void SetVertexShaderConstant(int index, float x, float y, float z, float w) override {
        constants_[index] = {x, y, z, w};
    }

    bool Draw(int width, int height, Direct3DPicture& drawn) override {
        const Current current(*this);
        // Without pixels, Fill just gives the target its storage in the wanted size.
        if (!current.Good() || !Fill(target_, width, height, nullptr))
            return false;
        glBindFramebuffer(GL_FRAMEBUFFER, frame_);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target_, 0);
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            return false;
        glViewport(0, 0, width, height);
        glClearColor(0, 0, 0, 0);
        glClear(GL_COLOR_BUFFER_BIT);
        glUseProgram(program_);
        // Uniforms go to the program in use, so it is selected first. If the shader body uses no
        // constant, c has no location, and OpenGL ignores the call.
        glUniform4fv(glGetUniformLocation(program_, "c"), kConstants, constants_[0].data());
        // The picture spans 2 units in OpenGL's coordinates, so at a width of 64 a pixel is 2/64
        // wide and 1/64 is half of it. The shader multiplies by w to undo the later division.
        glUniform2f(glGetUniformLocation(program_, "pixel"), 1.0f / float(width), 1.0f / float(height));
        // Fill has left the target bound, and without this line the shader would sample the
        // texture it draws into.
        glBindTexture(GL_TEXTURE_2D, texture_);
        glBindBuffer(GL_ARRAY_BUFFER, vertices_);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
        constexpr GLsizei kStride = sizeof(Direct3DVertex);
        // Takes its data from the array buffer bound at this moment, so the binding has to come
        // first.
        glVertexAttribPointer(0, 4, GL_FLOAT, GL_FALSE, kStride, nullptr);
        glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, kStride,
                              reinterpret_cast<const void*>(offsetof(Direct3DVertex, u)));
        glEnableVertexAttribArray(0);
        glEnableVertexAttribArray(1);
        glDrawElements(GL_TRIANGLES, indexCount_, GL_UNSIGNED_SHORT, nullptr);
        drawn = {width, height, std::vector<uint32_t>(size_t(width) * height)};
        // Reading begins at OpenGL's bottom row. As the vertex shader turns the picture over, that
        // is its top row, and no rows need swapping. Pixels of 4 bytes leave no padding between
        // rows.
        glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, drawn.pixels.data());
        // The pixels count only if this is true, because drawn has been overwritten by now.
        return glGetError() == GL_NO_ERROR && (!resetStatus_ || resetStatus_() == GL_NO_ERROR);
    }

private:
    // The context belongs to the calling thread only for the length of a call.
    class Current {
    public:
        explicit Current(const Device& device)
            : display_(device.display_), api_(eglQueryAPI()),
              good_(eglBindAPI(EGL_OPENGL_API) &&
                    eglMakeCurrent(device.display_, device.surface_, device.surface_, device.context_)) {}
        // Releasing acts on the context of the bound API, so the caller's API comes back only
        // after it.
        ~Current() {
            eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
            eglBindAPI(api_);
        }
        bool Good() const { return good_; }

    private:
        EGLDisplay display_;
        // Members are initialized in this order, so the caller's API is read before good_ binds
        // another.
        EGLenum api_;
        bool good_;
    };

    static bool Fill(GLuint texture, int width, int height, const uint32_t* pixels) {
        glBindTexture(GL_TEXTURE_2D, texture);
        // The default filter for shrinking expects mipmaps; as none are made, the texture would be
        // incomplete without this.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
        return glGetError() == GL_NO_ERROR;
    }

    void Attach(GLenum kind, const char* text) {
        const GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program_, shader);
        // Only marks the shader, which lives on as long as the program has it attached.
        glDeleteShader(shader);
    }

    EGLDisplay display_ = EGL_NO_DISPLAY;
    EGLSurface surface_ = EGL_NO_SURFACE;
    EGLContext context_ = EGL_NO_CONTEXT;
    PFNGLGETGRAPHICSRESETSTATUSARBPROC resetStatus_ = nullptr;
    D3DCAPS8 caps_{};
    // Names of OpenGL objects, made in Open and reused, except for the program, which
    // SetVertexShader replaces. Zero stands for none.
    GLuint texture_ = 0, target_ = 0, frame_ = 0, vertices_ = 0, indices_ = 0, program_ = 0;
    GLsizei indexCount_ = 0;
    std::array<std::array<float, 4>, kConstants> constants_{};
};

} // namespace

std::unique_ptr<IDirect3DDevice8> Direct3DCreate8(Direct3DKind kind) {
    auto device = std::make_unique<Device>();
    if (!device->Open(kind))
        return nullptr;
    return device;
}
