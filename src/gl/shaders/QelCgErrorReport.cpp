#include "gl/shaders/QelCgErrorReport.h"

#include <GL/glew.h>

#include <fstream>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "records/engine/QelMarkerFiles.h"

void QelReportCgError(const std::string& text, const char* entry, const std::string& listing,
                      std::source_location where) {
    constexpr const char* kError = "The compile returned an error.";
    QelLogPrint(">>> !!!!!! Cg ERROR handler fired at %s:%d !!!!!! <<< \n",
                QelFindFileName(where.file_name()), static_cast<int>(where.line()));
    QelLogPrint(">>> Cg Reports: %s\n", kError);
    QelLogPrint(" Details: %s <eod>\n", listing.c_str());
    QelXMLLogPrint(">>> ERROR: Cg Reports: %s\n", kError);
    QelXMLLogPrint(">>> Details: %s\n", listing.c_str());
    if (!QelMagicFileExists(kMarkerSaveLog)) return;

    static int number = 0;
    const std::string name = "_bad_Cg_shader" + std::to_string(number++) + ".txt";
    char path[kQelPathCapacity];
    QelDocumentsFilePath(path, name.c_str(), sizeof path);
    std::ofstream(path)
        << text
        << "\n\n/*************************** CG ERROR REPORT *************************** \n\r"
        << "-- CG Program Entry is: " << entry << "\n\r"
        << "-- CG Error is: " << kError << "\n\r"
        << "-- CG Details are: " << listing << "\n\r"
        << "-- GL error is: " << QelGLErrorText(glGetError()) << "\n\r"
        << "*************************** END OF REPORT ***************************/ \n\r";
}
