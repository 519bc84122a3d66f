// Private to the platform: data objects as the desktop passes them between programs.
#pragma once

#include "platform/transfer/data_objects.h"

#include <QMimeData>

// What other programs can use of an object, for the clipboard or a drag. Inside this program the object
// itself arrives.
class OfferedData : public QMimeData {
public:
    explicit OfferedData(IDataObject* object);

    IDataObject* Object() const { return object_; }
    // From now on it is read like what another program offers.
    void LetObjectGo() { object_ = {}; }

private:
    InterfaceRef<IDataObject> object_;
};

// Never null.
InterfaceRef<IDataObject> ToDataObject(const QMimeData* offered);
