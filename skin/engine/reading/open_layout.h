// Private: one open layout file of the process. Whoever reads the same file shares it, and every element made
// from it keeps it open. Chunks are read when something in them is first asked for.
#pragma once

#include "platform/locks.h"
#include "port/port.h"
#include "skin/engine/base/layout_source.h"
#include "skin/engine/reading/resource_rules.h"

#include <set>

class OpenLayout final : public LayoutSource {
public:
    // The one that stands for the file, with a reference for the caller.
    static OpenLayout* Find(ZelFSRef* file);

    void Retain() override;
    void Release() override;

    // Keeps it open for the length of a call, without dropping what a release drops.
    class Use {
    public:
        explicit Use(OpenLayout& file) : file_(file) { file.Retain(); }
        Use(const Use&) = delete;
        ~Use() { file_.EndUse(); }

    private:
        OpenLayout& file_;
    };

    // Takes the stream, unless there is one already. Answers whether the file can be used.
    bool Attach(ZelObject stream);
    // Opens the file anew. The old stream stays when that fails.
    bool Load();

    ZelFSRef* Path() const { return file_; }
    // How elements find files beside this one.
    ObjectRef resourceSet;

    // ---- Resources. They belong to this file; null when there is none.

    ZelObject GetText(int32_t id) { return Resolve(kResourceText, id); }
    ZelObject GetFont(int32_t id) { return Resolve(kResourceFont, id); }
    ZelObject GetImageSet(int32_t id) { return Resolve(kResourceImageSet, id); }
    ZelObject GetImage(int32_t id);
    std::vector<int32_t> FontIds();
    int32_t FontCount();
    // Null for an unknown id.
    const std::vector<uint8_t>* GetData(int32_t id);
    std::vector<PropertyBlock> GetBlocks();
    const ZelFSExp* GetLinkedPath(int32_t id);

    // ---- Markup

    std::unique_ptr<MarkupReader> ReadTree();
    // Null when there is no such script.
    std::unique_ptr<MarkupReader> ReadScript(int32_t id);
    std::vector<int32_t> ScriptIds();
    const ResourceRules* Rules();

    // ---- Other layouts that this one refers to

    // Counted for the caller.
    LinkedLayout* GetLinked(int32_t id);
    // Both halves of a reload, for all open files: the first answers whether every file was found.
    static bool ReopenLinked();
    static void ForgetReplaced();
    // At the engine's end: what is still in use goes on, unknown to later users.
    static void ForgetAll();

private:
    class Link;
    class AllFiles;
    struct Item {
        uint64_t position;
        int64_t length;
    };
    struct Index {
        std::map<int32_t, Item> items;
        uint32_t encoding = 0;
        uint32_t count = 0; // of fonts, as the file tells it
    };
    using Cache = std::map<int32_t, ObjectRef>;

    // All open files. The lock also guards their counts and links.
    static RecursiveMutex& TableLock();
    static std::map<ZelFSRef*, OpenLayout*>& Table() REQUIRES(TableLock());

    explicit OpenLayout(ZelFSRef* file) : file_(file) {}
    ~OpenLayout();
    void EndUse();
    bool ReadHeader(const FileBytes& bytes);
    void ForgetContent();
    std::optional<uint64_t> FindChunk(uint32_t tag) const;

    const Index& IndexOf(uint32_t tag);
    Index ReadIndex(uint32_t tag) const;
    Index ReadPictureIndex(uint32_t tag) const;
    Index ReadFontIndex() const;
    Record ReadItem(uint32_t tag, int32_t id);

    ZelObject Resolve(int kind, int32_t id);
    ZelObject Plain(int kind, int32_t id);
    ZelObject LinkedText(int32_t id);
    ObjectRef MakeText(int32_t id, bool* isMissing);
    // Pictures lie in layout_pictures.cpp.
    ObjectRef MakeFont(int32_t id);
    ObjectRef MakeImageSet(int32_t id);
    ObjectRef MakeImage(int32_t id);
    static ObjectRef MakeFill(const Record& head, const Record& body);
    ObjectRef MakeTextBlock(uint64_t body);
    ObjectRef MakePicture(const Record& head, uint64_t body) const;
    ObjectRef MakeNineGrid(const Record& body);

    int32_t count_ GUARDED_BY(TableLock()) = 1;
    ZelFSRef* file_;
    FileBytes bytes_;
    Record table_; // of the chunks
    uint64_t chunks_ = 0;
    bool isValid_ = false;

    std::map<uint32_t, Index> indexes_;
    Cache texts_, linkedTexts_, fonts_, imageSets_, images_;
    std::set<int32_t> imagesInWork_;
    std::map<int32_t, ZelFSExp*> paths_;
    std::optional<std::map<int32_t, std::vector<uint8_t>>> data_;
    std::optional<ResourceRules> rules_;

    std::vector<Link*> links_ GUARDED_BY(TableLock());         // those that somebody holds
    LinkedLayout* textLink_ GUARDED_BY(TableLock()) = nullptr; // where a file without texts finds them
    bool isAskingForText_ = false;
};

// A layout file object for a path, loaded; the caller's.
ZelObject OpenLayoutFile(ZelFSRef* path);
