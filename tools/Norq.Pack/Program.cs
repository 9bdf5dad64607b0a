using Engine;

Log.Info("Pack", "nothing to pack");
