/*
 * Passes data objects to Qt's clipboard wrapped as MIME data and turns what is found there back
 * into data objects, while `offered` remembers the wrapper last put there, so that a flush can
 * reach it.
 */
#include "platform/transfer/clipboard.h"
#include "platform/drawing/desktop.h"
#include "platform/transfer/mime_data.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>

// Qt deletes it when something else takes its place.
static QPointer<OfferedData> offered;

static QClipboard* Clipboard() {
    return StartDesktop() && OnDesktopThread() ? QGuiApplication::clipboard() : nullptr;
}

HRESULT OleSetClipboard(IDataObject* data) {
    QClipboard* clipboard = Clipboard();
    if (!clipboard) {
        return E_UNEXPECTED;
    }
    if (data) {
        offered = new OfferedData(data);
        clipboard->setMimeData(offered);
    } else {
        clipboard->clear();
    }
    return S_OK;
}

HRESULT OleGetClipboard(IDataObject** data) {
    const QClipboard* clipboard = Clipboard();
    if (!data || !clipboard) {
        return data ? E_UNEXPECTED : E_INVALIDARG;
    }
    // The reference that QueryInterface adds is the one the caller gets.
    return ToDataObject(clipboard->mimeData())
        ->QueryInterface(IID_IDataObject, reinterpret_cast<void**>(data));
}

HRESULT OleFlushClipboard() {
    // Null once Qt has deleted the wrapper, so a flush then does nothing.
    if (offered) {
        offered->LetObjectGo();
    }
    return S_OK;
}
