// The arrangement of the pictures before they are stitched: what rows, columns and grids have in common.
//
// It is a list of places, line by line from the upper left, each with the path of a picture or free. Every
// change goes at once to the albums that show it and to the panorama's stitch. While the page is hidden only
// the list and the current place are kept.
#pragma once

#include "app/shell/base/strings.h"
#include "app/shell/frame/panorama.h"
#include "app/shell/windows/event_target.h"
#include "app/workflow/albums/album_view.h"
#include "app/workflow/bridge/stitch_bridge.h"

#include <optional>

struct GridShape {
    int32_t columns, rows;
    bool operator==(const GridShape&) const = default;
};

class CPictureTable : public CSkinEventTarget {
public:
    // For work during which messages are handled: no thumbnail is loaded meanwhile.
    class Pause;

    explicit CPictureTable(Panorama& panorama) : panorama_(panorama) {}
    ~CPictureTable() override;

    void Show();
    void Hide();
    void OnResize();
    void TakeKeyboard() const { views_.front().TakeKeyboard(); }

    // Those that the panorama's stitch holds, as they are seen.
    void SetPictures(const std::vector<ChosenPicture>& pictures, GridShape shape);
    // Gives the panorama a new stitch of the kept arrangement. When it can't, the user has been told and the
    // old one stays.
    bool Reload();
    // Whether it is another arrangement than the one that came with SetPictures.
    bool IsChanged() const { return places_ != firstPlaces_; }
    void RemoveCurrent();
    void WarnIfCurrentIsGone() const;

    int32_t GetCount() const;
    // The shape to stitch. Without one the user has been told why.
    virtual std::optional<GridShape> ShapeToStitch() const = 0;
    void UpdateCountText() const;

protected:
    Panorama& panorama_;

    // The first one takes the keyboard.
    AlbumView& AddView(ControlNameOf<kClassAlbum> name, bool isUpright, LabelSide labels);
    void BindDefaults() override;

    const PathList& Places() const { return places_; }
    void Rearrange(PathList places, int32_t current);
    int32_t Current() const { return current_; }
    // Height by width of the thumbnails.
    std::vector<float> Aspects() const;
    // Thumbnails and buttons follow at the next tick.
    void RefreshSoon();

    // ---- The arrangement

    virtual int32_t PlacesInLine() const = 0;
    // The places for pictures that come line by line.
    virtual PathList PlacesOf(PathList paths, GridShape shape) const = 0;
    // Where an added picture goes, which may be behind the last place; kNoCell when there is no room.
    virtual int32_t PlaceForAdded() const = 0;
    virtual PathList Without(int32_t place) const = 0;
    // Whether there are enough pictures to look for their order. If not, the user has been told.
    virtual bool CheckCountForOrder() const = 0;
    // Of the pictures after they were ordered, given what the engine has reported.
    virtual GridShape OrderedShape(GridShape reported) const = 0;

    // ---- The controls

    virtual void Layout() = 0;
    virtual void UpdateButtons() = 0;
    virtual void RevealCurrent() {}

    // ---- Dragging a picture, in points of the window

    // At every tick. Answers the cursor.
    virtual int DragOver(int32_t source, POINT point) = 0;
    virtual void DragEnded() {}
    virtual void Drop(int32_t source, POINT point) = 0;

private:
    intptr_t OnAlbumEvent(AlbumView& view, uint32_t code, Word param);
    void FollowDrag(const AlbumView& view);
    void EndDrag(const AlbumView& view, const POINT* dropPoint);

    void ShowPlaces();
    void SetCurrent(int32_t place);
    void Refresh();
    bool LoadPictures();
    bool LoadItem(CThumbItem& item, const std::u16string& path);

    PathList Paths() const;
    PathList EngineOrder() const;
    void OnOrder();
    void OnAdd();
    void AddPictures(const PathList& paths);
    StringId AddPicture(const std::u16string& path, int32_t place);

    CThumbLoader loader_;
    std::deque<AlbumView> views_; // their items point into the loader's list
    PathList places_, firstPlaces_;
    int32_t current_ = kNoCell;
    int32_t dragSource_ = kNoCell;
    int32_t pauses_ = 0;
    bool isShown_ = false;
    bool isArranging_ = false;
};

class CPictureTable::Pause {
public:
    explicit Pause(CPictureTable& table);
    Pause(const Pause&) = delete;
    Pause& operator=(const Pause&) = delete;
    ~Pause();

private:
    CPictureTable& table_;
};
