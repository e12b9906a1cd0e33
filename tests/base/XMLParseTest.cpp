#include "base/QelXMLParse.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string Nested(int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i)
        text += "<a b='/>'>";
    for (int i = 0; i < levels; ++i)
        text += "</a>";
    return text;
}

TEST(XMLParse, RefusesWhatWouldTakeTheWholeStack) {
    std::string beside, ends;
    for (int i = 0; i < 500; ++i) {
        beside += "<a/><b c='1'></b>";
        ends += "</a>";
    }
    const struct {
        const char* what;
        std::string text;
        bool isGood;
    } cases[] = {
        {"deep enough", Nested(100), true},
        {"too deep", Nested(101), false},
        {"a whole file of it", Nested(100000), false},
        {"many beside each other", "<r>" + beside + "</r>", true},
        {"comments and texts",
         "<?xml version='1.0'?><r><!-- " + Nested(200) + " --><![CDATA[" + Nested(200) + "]]></r>",
         true},
        {"broken", "<r><a></r>", false},
        // What starts no element, though it looks like one.
        {"a quote that ends nowhere", "<\">" + Nested(200), false},
        {"ends without a start", ends + Nested(200), false},
        {"a declaration in open quotes", "<?xml version=\"> <!--\"?>" + Nested(200), false},
        {"quotes in a declaration", "<?xml version = \"1.0\" encoding='UTF-8' ?><r/>", true},
    };
    for (const auto& c : cases) {
        TiXmlDocument document;
        EXPECT_EQ(QelXMLParse(c.text.c_str(), &document), c.isGood) << c.what;
    }
}

} // namespace
