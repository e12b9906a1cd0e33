#pragma once

struct QelMesh;

// Names the mesh in the log, and what it lacks to be drawn and ray traced: hosts find out why their
// model is grey, broken or not there. Says nothing of a complete one.
void QelReportIncompleteMesh(const QelMesh& mesh);
