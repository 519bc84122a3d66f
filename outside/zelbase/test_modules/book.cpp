// A class whose parent lives in the other module.
#include "outside/zelbase/test_modules/messages.h"

#include <string>

namespace {

struct Book : ZelClass<Book, Tag("book"), Tag("thng")> {
    std::string fullTitle;

    Word Handle(const Call& call) {
        switch (call.message) {
        case kGetTitle:
            // The answer is only an address, so the joined text has to live in the part. The next
            // kGetTitle to the same book overwrites it. Base fetches the bare title from Thing.
            fullTitle = std::string("Book: ") + call.Base().As<const char*>();
            return call.Answer(kGetTitle, fullTitle.c_str());
        }
        return call.Base();
    }
};

ClassList<Book> classes;

} // namespace

EXPORTED_C int Zel0Init(intptr_t module) {
    classes.Start(module);
    return 1;
}

EXPORTED_C void Zel0Uninit() {
    classes.Stop();
}
