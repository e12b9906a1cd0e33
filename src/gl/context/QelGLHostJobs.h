// What the host may be in the middle of when it asks for a picture.
#pragma once

// Whether a picture would not be drawn in the host's context, or would cost the host its settings.
bool QelGLIsHostBusy();

// Whether the host counts what is drawn now.
bool QelGLIsHostCounting();
